import { useEffect, useEffectEvent } from 'react';
import { isOutputRunning, useStudio } from '../runtime';
import { type OutputQuality, useCanvas } from '../scenes';

/** Writes back what a section shows in place of a stored value that cannot be used; never under a running output. */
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
