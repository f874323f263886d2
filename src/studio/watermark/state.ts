/*
 * Holds the watermark settings being edited as one part of Studio's state. The first draft comes
 * from the account alone; later calls also pass the known draft, which fills in what the account
 * leaves open.
 */
import { DEFAULT_VARNELO_WATERMARK_URL } from '../../../bridge/account/auth';
import type { StatePart, StudioUser } from '../runtime';

export type WatermarkDraft = {
  displayLogo: boolean;
  watermarkURL: string;
  localFileName: string;
  localFilePath: string;
  base64: string;
  dirty: boolean;
  saving: boolean;
};

export type WatermarkState = { watermarkDraft: WatermarkDraft };

declare module '../runtime/state' {
  interface StudioState extends WatermarkState {}
}

/** The settings of the account. Changes that the operator has not saved yet are kept. */
export const watermarkDraftOf = (user: StudioUser | null, known?: WatermarkDraft): WatermarkDraft => {
  // Returns the very same object, so an account that is read again mid-edit or mid-save cannot
  // overwrite the operator's choices.
  if (known?.dirty || known?.saving) return known;
  return {
    displayLogo:
      typeof user?.subscription.streamingSettings.displayLogo === 'boolean'
        ? user.subscription.streamingSettings.displayLogo
        : (known?.displayLogo ?? true),
    watermarkURL: user?.watermarkURL || known?.watermarkURL || DEFAULT_VARNELO_WATERMARK_URL,
    localFileName: '',
    localFilePath: '',
    base64: '',
    dirty: false,
    saving: false,
  };
};

export const watermarkPart: StatePart<WatermarkState> = {
  initial: (user) => ({ watermarkDraft: watermarkDraftOf(user) }),
};
