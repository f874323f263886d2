/*
 * Shows the live page of one overlay in a floating dialog and passes the operator's keys on to it.
 * The overlay comes from the interaction store, and nothing is drawn while that holds none. Keys
 * run from the window's listeners through `pressKey` and `toOverlayKeyEvents` to
 * `sendWebOverlayInput`. They count only while the stage element has the focus, so the dialog
 * focuses it on opening and whenever its own frame is focused.
 */
import '../webOverlays.css';
import { type CSSProperties, useEffect, useEffectEvent, useId, useRef } from 'react';
import { useStore } from '../../../store';
import { DialogHead, isShowKey } from '../../../ui';
import { mediaOwnerIdOf, type WebSource } from '../../composition';
import { SourcePicture } from '../../feeds';
import { useWebOverlays } from '../createWebOverlays';
import { toOverlayKeyEvents } from './inputEvents';
import { PageHand } from './PageHand';

const InteractWindow = ({ source }: { source: WebSource }) => {
  const { name, width, height } = source;
  const pageId = mediaOwnerIdOf(source);
  const { sendWebOverlayInput, endWebOverlayInteraction: close } = useWebOverlays().actions;
  const stage = useRef<HTMLElement>(null);
  const titleId = useId();

  // Being an effect event, this reads the latest `pageId` and `close`, although the listeners are
  // added just once. Without the focus check, keys meant for another field would be swallowed
  // here. Escape closes the dialog and is not sent to the page.
  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    if (!stage.current || document.activeElement !== stage.current) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Escape') close();
    else sendWebOverlayInput(pageId, toOverlayKeyEvents(event));
  });
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    // Takes each key before Studio does. Those that may belong to the show reach the page if Studio leaves them.
    window.addEventListener('keydown', (event) => isShowKey(event) || pressKey(event), { capture: true, signal });
    window.addEventListener('keydown', (event) => isShowKey(event) && pressKey(event), { signal });
    stage.current?.focus({ preventScroll: true });
    // One abort removes both key listeners.
    return () => listening.abort();
  }, []);

  return (
    <div
      className="dialog interact"
      role="dialog"
      aria-label={`Interact with ${name}`}
      data-floating-panel
      // A press next to the page keeps the focus on the page. Otherwise, Studio would take the next keys for shortcuts.
      tabIndex={-1}
      onFocus={({ target, currentTarget }) => target === currentTarget && stage.current?.focus({ preventScroll: true })}
    >
      <DialogHead id={titleId} title="Interact" note={name} closeLabel="Close interaction" onClose={close} />
      <div className="interact__room">
        <div className="interact__stage" style={{ '--page-shape': width / height } as CSSProperties} data-takes-keys>
          <SourcePicture sourceId={pageId} />
          <PageHand ref={stage} source={{ ...source, crop: undefined, rotation: 0 }} label={name} />
        </div>
      </div>
      <footer className="interact__foot note">
        <span>
          Clicks, typing and scrolling reach the live page. {width}×{height}
        </span>
        <span>Vero keeps running while this is open.</span>
      </footer>
    </div>
  );
};

/** The live page of one overlay, which the operator can use here. */
export const WebOverlayInteractWindow = () => {
  const overlay = useStore(useWebOverlays().interaction, (interaction) => interaction.overlay);
  // The key is the page's id, so another page mounts a new window, whose effect focuses its stage
  // again.
  return overlay && <InteractWindow key={mediaOwnerIdOf(overlay)} source={overlay} />;
};
