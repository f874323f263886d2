import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { AuthAnswer, SignedIn } from '../../bridge/auth';
import { fieldsOf, firstText } from '../../bridge/reading';
import type { WatermarkChoice } from '../../bridge/watermark';
import type { FileChoice } from '../../shell/index';
import { normalizeAxiosError, statusOf } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import { dataAddress, extensionOf } from '../assets/imageLibrary';
import { hasTooManyPixels, TOO_MANY_PIXELS } from '../assets/imageSize';
import type { AccountSession } from '../auth/accountSession';
import { GENERAL_FAILURE, OVERTAKEN } from '../auth/services';
import { accountOfToken } from '../auth/userRecord';
import { fileFailure } from '../files/failures';
import type { Shared } from '../shared';
import { validateWatermarkImage, WATERMARK_EXTENSIONS } from './watermarkImage';

const LARGEST_BYTES = 6 * 1024 * 1024;
/** Eight million characters over a slow line. */
const UPLOADED_WITHIN_MS = 120_000;

const CHOICE: FileChoice = {
  title: 'Choose Stream Watermark',
  filter: { name: 'PNG, JPEG or WEBP', extensions: WATERMARK_EXTENSIONS },
};

type Given = Pick<Shared, 'bridge' | 'chooseFile' | 'diagnose'> & {
  clients: Pick<ServerClients, 'userAxios'>;
  account: Pick<AccountSession, 'claimSession' | 'rememberAuthSession' | 'tokenFromPayload'>;
};

/** The operator's own logo: a picture from this computer, and what the service is told about it. */
export const registerWatermarkHandlers = ({ bridge, chooseFile, clients, account, diagnose }: Given): void => {
  const chooseImage = async (): Promise<WatermarkChoice> => {
    const filePath = await chooseFile(CHOICE);
    if (!filePath) return { ok: false, canceled: true, message: '' };
    if ((await stat(filePath)).size > LARGEST_BYTES)
      return { ok: false, message: 'Image is too large. Please choose a file under 6MB.' };
    const buffer = await readFile(filePath);
    if (hasTooManyPixels(buffer)) return { ok: false, message: TOO_MANY_PIXELS };
    const checked = validateWatermarkImage({ extension: extensionOf(filePath), buffer });
    if (!checked.ok) return { ok: false, code: checked.code, message: checked.message };
    const base64 = dataAddress(filePath, buffer);
    const { width, height } = checked;
    return { ok: true, fileName: basename(filePath), filePath, base64, previewUrl: base64, width, height };
  };

  /** The service answers with a token in which the account has changed. */
  const change = async (
    request: { token?: string },
    path: string,
    body: object,
    timeoutMs?: number,
  ): Promise<AuthAnswer<SignedIn>> => {
    const sent = account.tokenFromPayload(request);
    const claim = account.claimSession(sent);
    try {
      const { data } = await clients.userAxios(path, {
        method: 'POST',
        token: sent,
        body,
        isWaitedFor: true,
        timeoutMs,
      });
      const answer = fieldsOf(data);
      const token = firstText(answer.accessToken, fieldsOf(answer.data).accessToken, answer.token) || sent;
      const user = accountOfToken(token);
      return account.rememberAuthSession(claim, { token, user }) ? { ok: true, token, user } : OVERTAKEN;
    } catch (failure) {
      diagnose(`[VarNelo Desktop] ${path} failed`, { status: statusOf(failure), message: (failure as Error).message });
      return { ok: false, message: normalizeAxiosError(failure, GENERAL_FAILURE) };
    }
  };

  bridge.answer('watermark', 'chooseImage', () =>
    chooseImage().catch((error) => ({ ok: false, message: fileFailure(error, 'Unable to choose image.') })),
  );
  bridge.answer('watermark', 'upload', ({ base64, userId, ...request }) =>
    change(request, 'images/upload', { base64, userId, type: 'watermark' }, UPLOADED_WITHIN_MS),
  );
  bridge.answer('watermark', 'display', ({ displayLogo, userId, ...request }) =>
    change(request, 'subscription/watermark/display', { userId, displayLogo: Boolean(displayLogo) }),
  );
  bridge.answer('watermark', 'resetDefault', ({ userId, ...request }) =>
    change(request, 'subscription/watermark/reset-default', { userId }),
  );
};
