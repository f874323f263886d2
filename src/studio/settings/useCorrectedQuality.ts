import { useEffect, useEffectEvent } from 'react';
import { isOutputRunning, useStudio } from '../runtime';
import { type OutputQuality, useCanvas } from '../scenes';

/** Replaces stored values that cannot be used with the ones that the section shows, but never while an output runs. */
export const useCorrectedQuality = (corrected: Partial<OutputQuality>): void => {
  const { updateQuality } = useCanvas().actions;
  const isWrong = useStudio(
    (state) =>
      !isOutputRunning(state) &&
      Object.entries(corrected).some(([field, value]) => state.quality[field as keyof OutputQuality] !== value),
  );
  const correct = useEffectEvent(() => updateQuality(corrected));
  useEffect(() => {
    if (isWrong) correct();
  }, [isWrong]);
};
