/*
 * Lists the open secondary windows from the shared registry, with controls to focus, resize or
 * close each one. The buttons ask the desktop host to act and do not change the list themselves;
 * rows follow the registry. Failures go up through `onMessage`, and the parent passes the text
 * back as `message`, so this list and the form that opens windows share one status line.
 */
import { Focus, Maximize, Minimize, RefreshCw, X } from 'lucide-react';
import { useState } from 'react';
import type { StudioWindowDescriptor } from '../../../../../bridge/app/studioWindows';
import { readStudioCapabilities } from '../../../../config/studioCapabilities';
import { EmptyState, IconButton, Lamp, Row, RowKeys, Spinner } from '../../../../ui';
import { useStore } from '../../../runtime';
import { windowOf } from '../../frame/surfaceTable';
import { useStudioWindows } from '../studioWindows';

type Props = { window: StudioWindowDescriptor; onMessage: (message: string) => void };

/**
 * The `window` prop is unpacked right here, so `window` in the body still means the browser's
 * global object. Binding the prop under its own name would hide the host bridge.
 */
const OpenWindow = ({ window: { windowId, title, surface, bounds, mode, isLoading, warning }, onMessage }: Props) => {
  const host = window.varnelo?.windows;
  const isFull = mode === 'fullscreen';
  const toggleFull = async () => {
    // Asks for the opposite of the mode in the descriptor. Without a host or this method the
    // answer is undefined, which takes the same path as a refusal and shows the fallback text.
    const answer = await host?.setPresentation?.({ windowId, mode: isFull ? 'windowed' : 'fullscreen' });
    if (!answer?.ok) onMessage(answer?.message || 'Studio could not update that production window.');
  };
  // A 1280 by 720 window that has finished loading reads "1280×720 · windowed · ready". A warning
  // replaces this text in the row and also sets the alert tally.
  const state = [`${bounds.width}×${bounds.height}`, mode, isLoading ? 'loading' : 'ready'].join(' · ');
  return (
    <Row
      picture={isLoading ? <Spinner /> : <Lamp isOn />}
      tally={warning ? 'alert' : undefined}
      name={windowOf(surface)?.window.menu.title ?? title}
      more={warning || state}
      title={warning}
    >
      <RowKeys>
        <IconButton icon={Focus} label={`Focus ${title}`} onClick={() => host?.focus?.(windowId)} />
        {/* Browsers only allow this after a press in the window itself. */}
        {readStudioCapabilities().programMonitorDisplayChoice && (
          <IconButton
            icon={isFull ? Minimize : Maximize}
            label={isFull ? `Exit fullscreen for ${title}` : `Make ${title} fullscreen`}
            onClick={toggleFull}
          />
        )}
        <IconButton icon={X} label={`Close ${title}`} onClick={() => host?.close?.(windowId)} />
      </RowKeys>
    </Row>
  );
};

/** The other Studio windows, oldest first. */
export const OpenWindows = ({ message, onMessage }: { message: string; onMessage: (message: string) => void }) => {
  const { registry, refresh } = useStudioWindows();
  // Selects only the window list out of the registry; the displays kept beside it are not needed
  // here.
  const windows = useStore(registry, (known) => known.windows);
  const [isRefreshing, setRefreshing] = useState(false);
  // The button is disabled until the refresh settles, so presses cannot overlap. `finally` comes
  // after `catch`, so the button is released after a failure as well.
  const refreshNow = () => {
    setRefreshing(true);
    refresh()
      .catch(() => onMessage('Studio could not refresh the window registry.'))
      .finally(() => setRefreshing(false));
  };
  // The status paragraph stays in place even with an empty message, so that assistive technology
  // can announce a text that arrives later.
  return (
    <section aria-label="Open production windows">
      <div className="windows-manager__heading">
        <h3>Open windows</h3>
        <span className="legend grow">{windows.length} active</span>
        <IconButton icon={RefreshCw} label="Refresh windows" disabled={isRefreshing} onClick={refreshNow} />
      </div>
      <p className="note windows-manager__message" role="status">
        {message}
      </p>
      {windows.length === 0 ? (
        <EmptyState title="Your extra screens are ready" text="Select a monitor or panel to build your control room." />
      ) : (
        <ul className="windows-manager__open scroll">
          {windows.map((window) => (
            <OpenWindow key={window.windowId} window={window} onMessage={onMessage} />
          ))}
        </ul>
      )}
    </section>
  );
};
