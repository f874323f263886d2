import './surfaces.css';
import { type MouseEvent, type PointerEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { DialogHead, PanelErrorBoundary, SurfaceBarProvider, useEscapeToClose, useFocusReturn } from '../../../ui';
import type { FloatPlace } from '../frame/surfaceTable';

type Props = Pick<FloatPlace, 'title' | 'size'> & { onClose: () => void; children: ReactNode };

/** The frame of a tool over the workspace. The top bar and the shortcuts keep working. */
export const SurfaceFloat = ({ title, size, onClose, children }: Props) => {
  const frame = useRef<HTMLElement>(null);
  const startedBeside = useRef(false);
  const [controls, setControls] = useState<HTMLElement | null>(null);
  const titleId = useId();
  useEscapeToClose(true, onClose);
  useFocusReturn(frame);
  useEffect(() => frame.current?.focus({ preventScroll: true }), []);

  // A press beside the tool closes it, but only on release. Otherwise the click would hit what lies below.
  const notePress = ({ target, currentTarget }: PointerEvent) => {
    startedBeside.current = target === currentTarget;
  };
  const closeBeside = ({ target, currentTarget }: MouseEvent) => {
    if (target === currentTarget && startedBeside.current) onClose();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape closes it by keyboard.
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape closes it by keyboard.
    <div className="vn-operator-surface" onPointerDown={notePress} onClick={closeBeside}>
      <section
        ref={frame}
        className="dialog surface"
        role="dialog"
        aria-labelledby={titleId}
        tabIndex={-1}
        style={size}
        data-floating-panel
      >
        <DialogHead
          id={titleId}
          title={title}
          keys={<div ref={setControls} className="surface__controls" />}
          closeLabel={`Close ${title}`}
          onClose={onClose}
        />
        <div className="surface__content">
          <SurfaceBarProvider value={controls}>
            <PanelErrorBoundary label={title}>{children}</PanelErrorBoundary>
          </SurfaceBarProvider>
        </div>
      </section>
    </div>
  );
};
