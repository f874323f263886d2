/*
 * Renders an about panel with the release, the runtime, the media engine in use, the legal links
 * and a button that copies a diagnostics text. The capabilities decide what appears: the update
 * controls are drawn only when appUpdates is set. They are read during render for the panel and
 * again at the moment of copying, so the copied text doesn't depend on what was drawn.
 */
import { Copy, Download } from 'lucide-react';
import { PRIVACY_URL, TERMS_URL } from '../../config/outsideAddresses';
import { displayReleaseForRuntime } from '../../config/serverEnvironment';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { OutsideLink } from '../../features/auth/form/LegalConsent';
import { useStore } from '../../store';
import { Button, copyTextToClipboard, useForAWhile } from '../../ui';
import { useNews } from '../news';
import { isAtWork, useNotices, useStudio, useStudioStore } from '../runtime';
import { describeStudio } from './diagnostics';

const COPIED_SHOWS_MS = 1600;

const CopyDiagnostics = () => {
  const store = useStudioStore();
  const { showNoticeModal } = useNotices().actions;
  // This flag changes nothing but the button's text; another press while it is set copies again.
  const [isCopied, setCopied] = useForAWhile(COPIED_SHOWS_MS);

  // Reads the store once per press instead of subscribing, so the text describes the moment of the
  // press and the button does not render again with each state change. A rejected copy opens a
  // notice, and the button keeps its normal text.
  const copy = () =>
    copyTextToClipboard(describeStudio(store.getState(), readStudioCapabilities())).then(
      () => setCopied(true),
      () =>
        showNoticeModal({
          title: 'Diagnostics could not be copied',
          text: 'Studio could not access the system clipboard. Keep Studio focused and try again.',
          acceptText: 'Got it',
        }),
    );
  return (
    <Button icon={Copy} onClick={copy}>
      {isCopied ? 'Diagnostics copied' : 'Copy diagnostics'}
    </Button>
  );
};

const Updates = () => {
  const { updates, actions } = useNews();
  // The version line needs update.info, so a phase without info shows nothing.
  const update = useStore(updates, (state) => state.update);
  const isBusy = useStudio(isAtWork);
  return (
    <>
      {update?.info && (
        <p className="note">
          Update {update.info.version} / {update.phase}
        </p>
      )}
      <Button icon={Download} disabled={isBusy} onClick={actions.openUpdates}>
        Check for updates
      </Button>
    </>
  );
};

export const AdvancedSettings = () => {
  const { runtime, nativeFfmpeg, appUpdates } = readStudioCapabilities();
  return (
    <section className="settings__about" aria-label="About VarNelo Studio">
      <h3>VarNelo Studio</h3>
      <p>
        {displayReleaseForRuntime(runtime)} / {runtime === 'desktop' ? 'Desktop' : 'Web'}
      </p>
      <p className="note">{nativeFfmpeg ? 'VarNelo desktop engine' : 'Browser media runtime'}</p>
      {appUpdates && <Updates />}
      <CopyDiagnostics />
      <p className="note">
        <OutsideLink to={PRIVACY_URL}>Privacy</OutsideLink> · <OutsideLink to={TERMS_URL}>Terms</OutsideLink>
      </p>
    </section>
  );
};
