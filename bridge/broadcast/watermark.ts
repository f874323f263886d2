import type { AuthAnswer, SignedIn } from '../account/auth';
import { call, type Failure } from '../declaration';

/** `base64` and `previewUrl` hold the whole picture as a data URL. `filePath` is the chosen file. */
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

export const watermark = {
  domain: 'watermark',
  members: {
    chooseImage: call<undefined, WatermarkChoice>(),
    upload: call<WatermarkRequest & { base64: string }, AuthAnswer<SignedIn>>(),
    display: call<WatermarkRequest & { displayLogo: boolean }, AuthAnswer<SignedIn>>(),
    resetDefault: call<WatermarkRequest, AuthAnswer<SignedIn>>(),
  },
};
