/*
 * Turns the updater's state, the compatibility verdict and the host's last refusal into plain data
 * for a dialog: a title, texts, and buttons that name an action instead of carrying a callback.
 * describeUpdate settles a server that is too old and a missing state first, then sends the rest
 * to the wording for required updates, which offers no way to postpone, or to the one for optional
 * updates. describeReload is the counterpart for a browser page. Nothing is stored or sent from
 * here.
 */
import type { UpdateProgress, UpdateState } from '../../../../bridge/app/updates';
import { sizeText } from '../../../ui';
import { compatibilityNotice, type Verdict } from './compatibility';

export const PRODUCT = 'VarNelo Studio';

/** `does` names the action of a press. `quit` asks first. */
export type UpdateButton = {
  /**
   * The label cannot stand in for this: "Later" is `dismiss` for an offer, but `defer` once the
   * update is downloaded.
   */
  does: 'close' | 'dismiss' | 'defer' | 'download' | 'install' | 'quit' | 'reload';
  label: string;
  isDisabled?: boolean;
};
export type UpdateWords = {
  title: string;
  text: string;
  /** The problem, or why the update is required. */
  note?: string;
  /**
   * Can be absent or an explicit false, so test its value and not whether the key exists.
   */
  isFailure?: boolean;
  /** The progress of the download, while the operator has nothing to decide. */
  status?: string;
  /**
   * Empty where a press could not help: the server is too old, or a required update is downloading
   * or already restarting the Studio.
   */
  buttons: readonly UpdateButton[];
  /** The operator can hide the offer of this version for good. */
  mayHide?: boolean;
};

const GOT_IT: UpdateButton = { does: 'close', label: 'Got it' };
/**
 * Shared between states, so the downloading state spreads it into a new object to disable it
 * instead of changing this one.
 */
const LATER: UpdateButton = { does: 'dismiss', label: 'Later' };
const QUIT: UpdateButton = { does: 'quit', label: 'Quit' };
const RETRY: UpdateButton = { does: 'download', label: 'Try again' };
const INSTALL: UpdateButton = { does: 'install', label: 'Restart & update' };
const RELOAD: UpdateButton = { does: 'reload', label: 'Reload' };

/** The host gives its reasons without a capital letter and a full stop. */
const asSentence = (reason: string): string =>
  reason && `${reason.charAt(0).toUpperCase()}${reason.slice(1).replace(/\.$/, '')}.`;

/**
 * Parts that are not known drop out: a percent of 41.6 with a total and a speed of 0 gives just
 * "Downloading… 42%", because both comparisons yield false and the filter removes them.
 */
export const progressText = ({ percent, transferred, total, bytesPerSecond }: UpdateProgress): string => {
  const sizes = total > 0 && `${sizeText(transferred)} of ${sizeText(total)}`;
  const speed = bytesPerSecond > 0 && `${sizeText(bytesPerSecond)}/s`;
  return [`Downloading… ${Math.round(percent)}%`, sizes, speed].filter(Boolean).join(' · ');
};

type Given = {
  update: UpdateState | undefined;
  verdict: Verdict;
  /** Why the host refused the last request. */
  refusal: string;
};

/**
 * Either source is enough, so a verdict of `update-required` counts even without a state.
 * createUpdates uses the same test to install without asking, so a change here alters that
 * behavior as well as the words.
 */
export const isUpdateRequired = (update: UpdateState | undefined, verdict: Verdict): boolean =>
  update?.mandatory === true || verdict.status === 'update-required';

/**
 * The order of the checks matters. The downloaded and downloading phases come before the test for
 * `info`, so they never fall into the "No update was found" answer, while an error without `info`
 * does and leaves only Quit.
 */
const describeRequired = (update: UpdateState, verdict: Verdict, refusal: string): UpdateWords => {
  const { phase, info, error, policyMessage, progress } = update;
  // Undefined when the update is required by `mandatory` alone, hence the fallbacks to `why` and
  // to a fixed title below.
  const notice = compatibilityNotice(verdict);
  const why = policyMessage ?? `This version is required to keep using ${PRODUCT}!`;
  // Without a refusal the install has been started by createUpdates, so there is nothing to press.
  // After a refusal the install button is the way to ask again.
  if (phase === 'downloaded')
    return {
      title: 'Ready to install',
      ...(refusal
        ? {
            text: `${PRODUCT} restarts to finish installing.`,
            note: asSentence(refusal),
            isFailure: true,
            buttons: [INSTALL],
          }
        : {
            text: `${PRODUCT} is restarting to finish installing. Nothing else is needed from you.`,
            status: `Download complete. ${PRODUCT} is restarting to install the update…`,
            buttons: [],
          }),
    };
  if (phase === 'downloading')
    return {
      title: 'Downloading the update',
      text: `Leave ${PRODUCT} open. It restarts on its own as soon as the download finishes, and comes back on the new version.`,
      ...(notice && { note: policyMessage ?? notice.text }),
      ...(progress && { status: progressText(progress) }),
      buttons: [],
    };
  // Without an update to install, the operator can only quit.
  if (!info)
    return {
      title: notice?.title ?? 'Update required',
      text: policyMessage ?? notice?.text ?? why,
      note: phase === 'checking' ? 'Looking for the update…' : 'No update was found. Please contact support.',
      buttons: [QUIT],
    };
  if (phase === 'error')
    return {
      title: 'Update failed',
      text: error || failedDownload,
      note: refusal ? asSentence(refusal) : why,
      isFailure: true,
      buttons: [QUIT, RETRY],
    };
  // Takes the remaining phases, as long as there is an update to install. A refusal replaces the
  // reason in the note, and the button stays so that the operator can repeat the request.
  return {
    title: 'An update is required',
    text: offered,
    note: refusal ? asSentence(refusal) : why,
    isFailure: refusal !== '',
    buttons: [QUIT, { does: 'download', label: 'Update now' }],
  };
};

/**
 * Declared below describeRequired, which is fine because that function reads it when called, after
 * the module has loaded.
 */
const offered = `${PRODUCT} closes, installs into the folder it already runs from, and opens again by itself. Your projects, sources, destinations and layout come back exactly as you left them - and everything that changed is waiting under What’s new.`;
const failedDownload =
  'The download did not finish. Nothing on this computer has changed - the version you were running is still installed.';

const describeOptional = (update: UpdateState): UpdateWords => {
  const { phase, info, error, channel, disabledReason, checked } = update;
  switch (phase) {
    case 'error':
      // `info` tells the two failures apart: with it a known version failed to arrive and can be
      // retried, without it the check itself failed.
      if (info)
        return { title: 'Update failed', text: error || failedDownload, isFailure: true, buttons: [LATER, RETRY] };
      // Without an error text asSentence returns an empty string, and the trim removes the space
      // that would then lead the sentence.
      return {
        title: 'Could not check for updates',
        text: `${asSentence(error ?? '')} ${PRODUCT} checks again the next time you open it.`.trim(),
        isFailure: true,
        buttons: [GOT_IT],
      };
    case 'downloaded':
      // Builds its own "Later", since here the update is kept for the next quit and not turned
      // down.
      return {
        title: 'Ready to install',
        text: 'Restart now to finish the update. “Later” installs it when you quit.',
        buttons: [{ does: 'defer', label: 'Later' }, INSTALL],
      };
    case 'downloading':
      return {
        title: 'Downloading the update',
        text: `You can close this and keep working. ${PRODUCT} asks before it restarts.`,
        buttons: [
          { ...LATER, isDisabled: true },
          { does: 'download', label: 'Downloading…', isDisabled: true },
        ],
      };
    case 'available':
      return {
        title: 'A new version is available',
        text: offered,
        buttons: [LATER, { does: 'download', label: 'Download update' }],
        mayHide: true,
      };
    case 'checking':
      return {
        title: 'Checking for updates',
        text: `Looking for a newer version on the ${channel || 'stable'} channel.`,
        buttons: [GOT_IT],
      };
  }
  // Comes before the test of `checked`, otherwise an updater that is off and has never checked
  // would promise a check.
  if (disabledReason) return { title: 'Updates are off', text: asSentence(disabledReason), buttons: [GOT_IT] };
  if (!checked)
    return { title: 'Not checked yet', text: `${PRODUCT} checks for updates after it has started.`, buttons: [GOT_IT] };
  return {
    title: `${PRODUCT} is up to date`,
    text: `${PRODUCT} looks for an update once each time it starts, and never while you are live or recording.`,
    buttons: [GOT_IT],
  };
};

/** For a page in a browser, where a reload is the whole update. */
export const describeReload = ({ update, verdict }: Omit<Given, 'refusal'>): UpdateWords => {
  const notice = compatibilityNotice(verdict);
  // No reload button here, since a reload renews the page and not the server.
  if (notice && verdict.status === 'server-too-old') return { ...notice, buttons: [] };
  // The policy's message is the main text of an ordinary offer, but moves to the note when a
  // notice already fills the text.
  const text = update?.policyMessage ?? 'Reload to get the newest version.';
  if (notice) return { title: notice.title, text: notice.text, note: text, buttons: [RELOAD] };
  return { title: 'A new version is available', text, buttons: [LATER, RELOAD], mayHide: true };
};

/** The texts of the dialog and its buttons. Each button can do something. */
export const describeUpdate = ({ update, verdict, refusal }: Given): UpdateWords => {
  const notice = compatibilityNotice(verdict);
  if (verdict.status === 'server-too-old' && notice) return { ...notice, buttons: [] };
  if (!update)
    return {
      title: 'No update status',
      text: 'Update status is only available in VarNelo Studio for desktop.',
      buttons: [GOT_IT],
    };
  if (isUpdateRequired(update, verdict)) return describeRequired(update, verdict, refusal);
  const words = describeOptional(update);
  // describeRequired places the refusal itself, so only the optional words get it here. It
  // replaces their note and marks them as a failure, but keeps their buttons.
  return refusal ? { ...words, note: asSentence(refusal), isFailure: true } : words;
};
