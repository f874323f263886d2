/*
 * Shows the state of an update and offers the steps that are possible now. The words and buttons
 * come from describeUpdate or describeReload; this component ties each button to an action and
 * decides whether the dialog may be closed. The progress and any refusal arrive through the
 * updates store, while the tick and the question about quitting are local and vanish with the
 * dialog.
 */
import { useState } from 'react';
import { displayReleaseForRuntime } from '../../../config/serverEnvironment';
import { detectStudioRuntime } from '../../../config/studioRuntime';
import { useStore } from '../../../store';
import { AppModal, BrandLogoMark, Button, Checkbox, Dialog, Progress } from '../../../ui';
import { useEventLog } from '../../logs';
import { useNews } from '../createNews';
import { verdictOf } from './createUpdates';
import {
  describeReload,
  describeUpdate,
  isUpdateRequired,
  PRODUCT,
  progressText,
  type UpdateButton,
} from './describeUpdate';

const QuitQuestion = ({ onClose }: { onClose: () => void }) => {
  const { prepareToClose } = useEventLog().actions;
  const quit = () => {
    // The question closes first, so that it is gone if the window stays open. The event log is
    // prepared before confirmClose, which may end the window; without the bridge that last call
    // does nothing.
    onClose();
    prepareToClose();
    void window.varnelo?.app?.confirmClose?.();
  };
  return (
    <AppModal
      open
      variant="system-exit"
      title={`Quit ${PRODUCT}?`}
      text={`${PRODUCT} can't be used until this update is installed. You'll be asked again the next time you open it.`}
      acceptText="Quit"
      declineText="Cancel"
      onConfirm={quit}
      onCancel={onClose}
    />
  );
};

export const UpdateDialog = () => {
  const { updates, actions } = useNews();
  const state = useStore(updates, (now) => now);
  const [hidesVersion, setHidesVersion] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const { update, refusal } = state;
  const verdict = verdictOf(state);
  const runtime = detectStudioRuntime();
  // Only the desktop app downloads and installs. Elsewhere a reload brings the new version, so
  // there is no refusal to describe.
  const words =
    runtime === 'desktop' ? describeUpdate({ update, verdict, refusal }) : describeReload({ update, verdict });
  const isRequired = isUpdateRequired(update, verdict);
  // Without a close handler the dialog stays until its cause is gone. A server that is too old
  // holds it open as well, though no update is required then.
  const mustStay = isRequired || verdict.status === 'server-too-old';
  const isDownloading = update?.phase === 'downloading';
  const dismiss = () => actions.dismissUpdate(hidesVersion);
  // The Record makes the type check fail when a new kind of button has no act here.
  const acts: Record<UpdateButton['does'], () => void> = {
    close: actions.closeNews,
    dismiss,
    defer: actions.deferUpdate,
    download: actions.downloadUpdate,
    install: actions.installUpdate,
    quit: () => setLeaving(true),
    reload: () => window.location.reload(),
  };
  // Closing such an offer counts as dismissing it, along with the tick for hiding the version. In
  // other phases, such as "downloading", closing only puts the dialog away.
  const isOffer = update?.info && (update.phase === 'available' || update.phase === 'error');

  return (
    <Dialog
      title={words.title}
      headStart={<BrandLogoMark />}
      note={update?.info ? undefined : `${PRODUCT} ${displayReleaseForRuntime(runtime)}.`}
      className="news"
      onClose={mustStay ? undefined : isOffer ? dismiss : actions.closeNews}
      foot={
        words.buttons.length > 0 && (
          <>
            {words.mayHide && (
              <span className="grow">
                <Checkbox label="Don’t show again" isChecked={hidesVersion} onChange={setHidesVersion} />
              </span>
            )}
            {words.buttons.map(({ does, label, isDisabled }, index) => (
              <Button
                key={label}
                kind={index === words.buttons.length - 1 ? 'main' : 'default'}
                data-first-focus={index === 0 || undefined}
                disabled={isDisabled}
                onClick={acts[does]}
              >
                {label}
              </Button>
            ))}
          </>
        )
      }
    >
      {update?.info && (
        <p className="news__version">
          <strong>{update.info.version}</strong> {isRequired ? 'Required' : 'Recommended'}
        </p>
      )}
      <p>{words.text}</p>
      {words.note && (
        <p className="field__error" role="alert">
          {words.isFailure && '! '}
          {words.note}
        </p>
      )}
      {isDownloading && update.progress && <Progress label="Download" percent={Math.max(1, update.progress.percent)} />}
      {isDownloading && update.progress && <p className="note">{progressText(update.progress)}</p>}
      {!isDownloading && words.status && <p role="status">{words.status}</p>}
      {isLeaving && <QuitQuestion onClose={() => setLeaving(false)} />}
    </Dialog>
  );
};
