import { expect, test } from 'vitest';
import { createBrowserSlot } from '../oauth/browserSlot';
import { createPlatformConnection } from './platformConnection';

test.each([{ connectionId: ' linkedin-1 ' }, { data: { connectionId: 'linkedin-1' } }])(
  'the second page of LinkedIn adds to the connection of %o',
  async (answer) => {
    // Collects the id with which each page was opened, in order.
    const continued: string[] = [];
    const connect = createPlatformConnection({
      clients: { userAxios: async () => ({ status: 200, data: answer }) },
      browser: {
        slot: createBrowserSlot(),
        env: {},
        isPackaged: false,
        log: { info: () => true, warn: () => true },
        agreeToSignIn: async () => ({ handoff: '', verifier: '' }),
        agreeToConnect: async ({ baseConnectionId }) => {
          continued.push(baseConnectionId);
          return { oauthVerifier: 'verifier', redirectUri: '' };
        },
      },
      tokenFromPayload: () => 'token',
      // The empty list makes the result `pending`, which still counts as `ok`.
      fetchAccounts: async () => ({ accounts: [], endpoint: '', raw: undefined }),
      diagnose: () => {},
    });
    expect(await connect({ platform: 'linkedin' })).toMatchObject({ ok: true });
    // The first page starts a new connection, hence the empty id. The second gets the trimmed one.
    expect(continued).toEqual(['', 'linkedin-1']);
  },
);
