/*
 * Boils the sizes that matter down to one string and sends a report to the Vero diagnostics from
 * an effect that runs only when that string changes, so other renders report nothing.
 */
import { useEffect, useEffectEvent } from 'react';
import type { Box, Size } from '../../composition';
import { useStudio, useStudioStore } from '../../runtime';
import { scaledBox, usePane } from '../pane';
import { useVeroDiagnostics } from '../veroDiagnostics';

type ScreenScaleProps = { box: Box; native: Size | undefined };

/** Draws nothing. Reports each new size of a shared screen, on the canvas or in the output. */
export const ScreenScale = ({ box, native }: ScreenScaleProps) => {
  const store = useStudioStore();
  const veroDiagnostics = useVeroDiagnostics();
  const { frame, scale, pixelRatio } = usePane();
  const resolution = useStudio((state) => state.quality.resolution);
  const { w: cssW, h: cssH } = scaledBox(box, scale);
  const sizes = [frame.width, native?.width ?? 0, native?.height ?? 0, cssW, cssH];
  // Rounding keeps changes within a pixel out: a width that goes from 640.2 to 640.4 leaves the
  // string as it was.
  const seen = `${resolution} ${sizes.map(Math.round).join(' ')}`;

  // An effect event reads the latest sizes and `isVero` without making them triggers, so a change
  // of `isVero` alone sends no report.
  const report = useEffectEvent((_seen: string) => {
    const committedToVero = store.getState().isVero;
    const nativeW = native?.width ?? 0;
    veroDiagnostics.logScreenScale({ nativeW, cssW, cssH, programDestW: cssW * pixelRatio, committedToVero });
  });
  useEffect(() => report(seen), [seen]);
  return null;
};
