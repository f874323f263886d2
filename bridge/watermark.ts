import type { Failure } from './declaration';

/** `base64` and `previewUrl` are the whole picture as a data address; `filePath` is the picked file itself. */
export type ChosenWatermark = {
  fileName: string;
  filePath: string;
  base64: string;
  previewUrl: string;
  width: number;
  height: number;
};

export type WatermarkRefusal = 'unsupported-type' | 'unreadable' | 'too-small';
export type WatermarkChoice = ({ ok: true } & ChosenWatermark) | (Failure & { code?: WatermarkRefusal });

/** The page names the account that it shows. */
export type WatermarkRequest = { token?: string; userId: string };
