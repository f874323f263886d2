/*
 * Takes an update from the check to its installation. For each step it asks the policy for
 * permission, lets the updater work, notes the outcome in the policy and publishes the state to
 * the page. What the updater finds comes back through the `news` callbacks, while its promises
 * only report failures. `checkOnce` comes first, because it marks the policy as initialized and
 * obtains the server's settings and the release that later actions need. From there, an
 * installation goes either through the hand-off to a setup program or through a download that
 * `installAtEnd` completes during the exit.
 */
import type { UpdateAnswer, UpdateFailure, UpdateOffer, UpdateState } from '../../bridge/app/updates';
import { messageOf } from '../../bridge/reading';
import type { HostLog } from '../hostLog/hostLog';
import type { HandOff } from './handOff';
import { findInstaller } from './installer';
import { type Feed, readFeedConfig, resolveChannel, resolveFeedConfig } from './releaseFeed';
import { readServerPolicy, type ServerPolicy } from './serverPolicy';
import { packagedSignatureCheck } from './signatureCheck';
import { createSimulatedUpdater, REQUIRED_SCENARIO, simulationScenario } from './simulatedUpdater';
import { createUpdatePolicy } from './updatePolicy';
import type { CreateUpdater, UpdateRecord, Updater, UpdaterNews } from './updater';

/** The address of installers whose release gives only a relative path. */
const FEED_BASE = 'https://updates.varnelo.example/stable';

const done: UpdateAnswer = { ok: true };
const refused = (reason: string): UpdateAnswer => ({ ok: false, reason });

/** A wrong checksum or signature must not be reported as a connection failure. */
const kindOf = (error: unknown): UpdateFailure['kind'] =>
  /sha512|checksum|signature|not signed|verif/i.test(messageOf(error, String(error))) ? 'verification' : 'download';

export type UpdateGiven = {
  env: NodeJS.ProcessEnv;
  platform: string;
  currentVersion: string;
  isPackaged: boolean;
  /** The folder with the installed program's resources. */
  resourcesPath: string;
  log: Pick<HostLog, 'info' | 'warn' | 'error'>;
  /**
   * Asked again at each decision, because a session can start between the offer and the operator's
   * answer.
   */
  isBusy: () => boolean;
  fetchPolicy: (asked: { platform: string; channel: string; version: string }) => Promise<unknown>;
  tell: {
    state: (state: UpdateState) => void;
    available: (offer: UpdateOffer & { deferred?: true }) => void;
    downloaded: (given: Pick<UpdateOffer, 'info'>) => void;
    error: (failure: UpdateFailure) => void;
  };
  /** Creates the updater for this platform. Without it, there are no updates. */
  createUpdater?: CreateUpdater;
  /** Starts the setup program of this build. Without it, the update is downloaded while the Studio is running. */
  handOff?: HandOff;
  /** Ends the Studio as "Exit" does. */
  endStudio: () => void;
};

/** Performs the actions that the policy allows, and reports them to the page. */
export const createUpdateController = (given: UpdateGiven) => {
  const { env, platform, currentVersion, isPackaged, log, isBusy, tell } = given;
  const scenario = simulationScenario(env.VARNELO_UPDATE_SIMULATE);
  const isSimulating = scenario !== undefined;
  const config = readFeedConfig(env);
  // True in one simulated scenario. `putOff` then refuses both ways of postponing the update.
  const mandatory = scenario === REQUIRED_SCENARIO;
  const policy = createUpdatePolicy({ simulation: isSimulating });
  let updater: Updater | undefined;
  let disabledReason = '';
  // The full record is kept here because the policy stores just version, notes and date, while
  // `findInstaller` also needs the files and checksums.
  let offered: UpdateRecord = {};
  let serverPolicy: ServerPolicy | undefined;
  // Set when the operator approves the installation and read during the exit. It also decides
  // whether the program starts again afterwards.
  let installsAtEnd = false;

  const note = (line: string) => log.info('update', line);
  const offer = (): UpdateOffer => ({
    info: policy.snapshot().info,
    currentVersion,
    channel: serverPolicy?.channel ?? resolveChannel(config.channel),
    mandatory,
    policyMessage: serverPolicy?.message ?? null,
    noticeUrl: serverPolicy?.noticeUrl ?? null,
    compatibility: serverPolicy?.compatibility ?? null,
  });
  const getState = (): UpdateState => ({ ...policy.snapshot(), ...offer(), disabledReason });
  const publish = () => tell.state(getState());

  // Stores the reason for the page and gives it back as a refusal. The log gets a line only when
  // the reason changes, so repeated attempts do not fill it.
  const disable = (reason: string): UpdateAnswer => {
    if (reason !== disabledReason) log.warn('update', reason);
    disabledReason = reason;
    return refused(reason);
  };
  // Runs again before each action that downloads or installs, so on Windows the publisher names
  // are read from the file each time. A simulation passes without it, since it installs nothing.
  const signatureGate = (): UpdateAnswer => {
    const checked = isSimulating ? done : packagedSignatureCheck(platform, given.resourcesPath);
    return checked.ok ? checked : disable(checked.reason);
  };

  // The page learns of this through the published state alone. The separate error event is kept
  // for failed downloads.
  const noteCheckFailed = (error: unknown) => {
    policy.noteCheckFailed(messageOf(error, ''));
    log.warn('update', `check failed (not shown to the user): ${messageOf(error, 'unknown')}`);
    publish();
  };
  // The kind is judged from the original error, before the policy replaces an empty message.
  // "sha512 checksum mismatch" gives "verification", and "connection reset" gives "download". The
  // returned failure lets the caller answer with the same message that the page receives.
  const noteDownloadFailed = (error: unknown): UpdateFailure => {
    const failure = policy.noteDownloadFailed(messageOf(error, ''), kindOf(error));
    log.error('update', `download failed (${failure.kind}): ${failure.message}`);
    tell.error(failure);
    publish();
    return failure;
  };
  const news: UpdaterNews = {
    onNothing: () => {
      policy.noteCheckResult();
      note('no update available - staying silent.');
      publish();
    },
    onAvailable: (update) => {
      offered = update;
      policy.noteCheckResult(update);
      // While the Studio is busy, the popup is not marked as shown and the phase stays
      // "available". That is what lets `onSessionEnded` offer the update later.
      const shown = policy.shouldShowPopup(isBusy());
      if (shown.ok) {
        policy.notePopupShown();
        note(`update ${update.version} available - prompting.`);
        tell.available(offer());
      } else note(`update ${update.version} available but not shown: ${shown.reason}`);
      publish();
    },
    onProgress: (progress) => {
      policy.noteDownloadProgress(progress);
      publish();
    },
    onDownloaded: () => {
      policy.noteDownloadComplete();
      note("download complete - awaiting the user's install decision.");
      tell.downloaded({ info: policy.snapshot().info });
      publish();
    },
    onError: (error) => {
      // The updater has one error callback for both jobs, so the phase tells them apart. An error
      // outside a download counts as a failed check.
      if (policy.snapshot().phase === 'downloading') noteDownloadFailed(error);
      else noteCheckFailed(error);
    },
  };

  // Creates the updater on first use and then shares it, so that the check, the download and the
  // installation work on the same one. After a failed creation the variable stays empty, and the
  // next call tries again.
  const findUpdater = (): Updater | undefined => {
    if (updater) return updater;
    if (scenario) note(`SIMULATION mode "${scenario}" - no real update server is contacted.`);
    const create = scenario ? createSimulatedUpdater(scenario) : given.createUpdater;
    try {
      updater = create?.(news);
      if (!updater) disable('updates are disabled: this build has no updater');
    } catch (error) {
      disable(`updates are disabled: the updater is unavailable (${messageOf(error, 'unknown')})`);
    }
    return updater;
  };

  const askServer = async (): Promise<void> => {
    // The server is asked about "win" instead of Node's "win32". Other platform names, such as
    // "darwin", go out unchanged.
    const asked = { platform: platform === 'win32' ? 'win' : platform, channel: resolveChannel(config.channel) };
    try {
      // Assigned only when the whole answer could be read. A failed request or a feed address
      // without HTTPS leaves `serverPolicy` undefined, so none of its settings apply.
      serverPolicy = readServerPolicy(await given.fetchPolicy({ ...asked, version: currentVersion }), config.channel);
      note(`server policy loaded channel=${serverPolicy.channel} mandatory=${mandatory}.`);
    } catch (error) {
      // A missing answer does not mean that this version is too old.
      log.warn('update', `policy unavailable; continuing with packaged configuration: ${messageOf(error)}`);
    }
  };
  /** Uses the feed of the server's policy, otherwise that of the environment, otherwise the one in the package. */
  const chooseFeed = (): { ok: true; feed?: Feed } | { ok: false; reason: string } => {
    if (serverPolicy?.feed) return { ok: true, feed: serverPolicy.feed };
    const configured = resolveFeedConfig(config);
    // A packaged build with no provider set gets a success without a feed, and `setFeed` is then
    // not called. A provider that is set but incomplete, such as "github" without an owner,
    // remains an error and does not fall back to the package.
    return configured.ok || config.provider.trim() || !isPackaged ? configured : { ok: true };
  };

  const findUpdates = async (): Promise<UpdateAnswer> => {
    if (!isPackaged && !isSimulating) return disable('updates are disabled in a development build');
    // Checked before anything is downloaded, because the server's policy can name another feed.
    const signed = signatureGate();
    if (!signed.ok) return signed;
    if (!isSimulating) await askServer();
    const chosen = isSimulating ? ({ ok: true } as const) : chooseFeed();
    if (!chosen.ok) return disable(`updates are disabled: ${chosen.reason}`);
    const found = findUpdater();
    if (!found) return refused(disabledReason);
    try {
      if ('feed' in chosen && chosen.feed) found.setFeed(chosen.feed);
      else if (!isSimulating) note('using the packaged app-update.yml feed.');
    } catch (error) {
      log.warn('update', `could not set the feed: ${messageOf(error)}`);
    }
    // Comes after all the conditions, because it uses up the one check of this launch. An attempt
    // that was disabled earlier leaves `checked` false.
    policy.noteCheckStarted();
    publish();
    try {
      // Resolving says nothing about whether an update exists. That arrives through `onNothing` or
      // `onAvailable`, possibly later.
      await found.check();
      return done;
    } catch (error) {
      noteCheckFailed(error);
      return refused('check failed');
    }
  };

  /** Refused actions are reported only to the page that asked. */
  const allowed = (asked: UpdateAnswer, action: string): UpdateAnswer => {
    if (!asked.ok) note(`${action} refused: ${asked.reason}`);
    // An action that the policy permits still has to pass the signature check, whose refusal then
    // becomes the answer.
    return asked.ok ? signatureGate() : asked;
  };
  // Builds the action for one way of postponing. `remember` is the policy's setter and does not
  // run when the update is mandatory.
  const putOff = (remember: () => void) => (): UpdateAnswer => {
    if (mandatory) return refused('this update is required by the server policy');
    remember();
    publish();
    return done;
  };

  return {
    getState,
    /** Checks once in each launch, after a successful start. */
    checkOnce: async (): Promise<UpdateAnswer> => {
      // Must come before `canCheck`, which refuses as long as the policy is not initialized.
      policy.markInitialized();
      const asked = policy.canCheck();
      const answer = asked.ok ? await findUpdates() : asked;
      if (!answer.ok) note(`check skipped: ${answer.reason}`);
      // `checked` is still false when `findUpdates` stopped before its own first `publish`.
      // Without this call, the page would not hear the reason in `disabledReason`.
      if (!policy.snapshot().checked) publish();
      return answer;
    },
    /** Offers an update that was found during a show. It does not check again. */
    onSessionEnded: () => {
      // Besides a busy Studio, this filters out the cases of no update, an earlier "Later" and a
      // popup that was already shown.
      if (!policy.shouldShowPopup(isBusy()).ok) return;
      policy.notePopupShown();
      note('vero session ended - showing the update that was held.');
      tell.available({ ...offer(), deferred: true });
      publish();
    },
    dismiss: putOff(policy.dismissForSession),
    deferInstall: putOff(policy.deferInstall),

    /** Passes the update to the setup program, which runs while the Studio is closed. */
    handOff: async (): Promise<UpdateAnswer> => {
      if (!given.handOff || isSimulating) return refused('no update window');
      const asked = allowed(policy.canStartDownload(isBusy()), 'hand-off');
      if (!asked.ok) return asked;
      // The base matters for a relative installer path. It is the address of the server's feed if
      // there is one, even when the release was found at a feed from the environment in other
      // launches.
      const found = findInstaller(offered, serverPolicy?.feed ? String(serverPolicy.feed.url) : FEED_BASE);
      if (!found.ok) return found;
      const started = await given.handOff(found.installer);
      if (!started.ok) return started;
      note(`update window started for ${found.installer.version} - quitting.`);
      // Reached only after the setup program has started, so a failed hand-off leaves the Studio
      // running.
      given.endStudio();
      return done;
    },
    approveDownload: async (): Promise<UpdateAnswer> => {
      const asked = allowed(policy.canStartDownload(isBusy()), 'download');
      if (!asked.ok) return asked;
      const found = findUpdater();
      if (!found) return refused(disabledReason);
      // Has to precede the download: the policy ignores progress outside the "downloading" phase,
      // and the mark makes it refuse a second request meanwhile.
      policy.noteDownloadStarted();
      publish();
      try {
        await found.download();
        return done;
      } catch (error) {
        return refused(noteDownloadFailed(error).message);
      }
    },
    installNow: (): UpdateAnswer => {
      const asked = allowed(policy.canInstall(isBusy()), 'install');
      if (!asked.ok) return asked;
      if (isSimulating) {
        note('user approved install - simulated, so nothing is installed, and Studio keeps running.');
        return done;
      }
      note('user approved install - quitting to run the installer.');
      // Set before the exit begins, because `installAtEnd` reads it on the way out.
      installsAtEnd = true;
      given.endStudio();
      return done;
    },
    /** Call it as the last step of an exit. True when the updater ends the program instead. */
    installAtEnd: (): boolean => {
      // An approved installation goes ahead without asking again whether the Studio is busy, while
      // a deferred one needs an idle Studio. The signature check stands last, so the file is read
      // only when there is something to install. False means that the caller must end the program
      // itself.
      if (!updater || !(installsAtEnd || policy.canInstallOnQuit(isBusy())) || !signatureGate().ok) return false;
      // After an ordinary exit, the operator does not expect the program to start again.
      return updater.quitAndInstall({ runsAgain: installsAtEnd });
    },
  };
};
