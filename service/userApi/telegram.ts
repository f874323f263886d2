import { randomInt } from 'node:crypto';
import { newId } from '../accounts/accounts';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Call, Routes } from '../http/routes';
import type { UserServices } from './services';

const CODE_LASTS_MS = 5 * 60 * 1000;
const RTMP_ADDRESS = 'rtmp://127.0.0.1:1935/live';

type Login = {
  accountId: string;
  phone: string;
  code: string;
  password: string;
  isCodeRight: boolean;
  startedAt: number;
};

/** Signs in to Telegram, step by step. Its code and password appear in the terminal, like all other codes. */
export const telegramRoutes = ({ signIns, mail, connectedAccounts }: UserServices): Routes => {
  const logins = new Map<string, Login>();

  const loginOf = (call: Call, attemptId = asText(call.body.attemptId)): [string, Login] => {
    const { account } = signIns.signedIn(call);
    const login = logins.get(attemptId);
    if (login?.accountId !== account.id)
      throw new Refusal(404, 'This Telegram login is not known.', { code: 'TELEGRAM_LOGIN_NOT_FOUND' });
    return [attemptId, login];
  };

  return {
    'POST auth/telegram/login/phone': (call) => {
      const { account } = signIns.signedIn(call);
      const phone = asText(call.body.phone).replace(/[\s()-]/g, '');
      if (!/^\+[1-9]\d{6,14}$/.test(phone))
        throw new Refusal(400, 'This phone number is not valid.', { code: 'TELEGRAM_PHONE_INVALID' });
      const code = String(randomInt(100_000)).padStart(5, '0');
      const attemptId = newId();
      const password = newId().slice(0, 8);
      mail.send({ to: phone, text: 'Your Telegram login code is', code });
      const startedAt = Date.now();
      logins.set(attemptId, { accountId: account.id, phone, code, password, isCodeRight: false, startedAt });
      return { status: 'code', attemptId, codeType: 'app', codeLength: code.length };
    },

    'POST auth/telegram/login/code': (call) => {
      const [attemptId, login] = loginOf(call);
      if (Date.now() - login.startedAt > CODE_LASTS_MS)
        throw new Refusal(410, 'This code has expired.', { code: 'PHONE_CODE_EXPIRED' });
      if (asText(call.body.code) !== login.code)
        throw new Refusal(400, 'This code is incorrect.', { code: 'PHONE_CODE_INVALID' });
      mail.send({ to: login.phone, text: 'The two-step verification password is', code: login.password });
      logins.set(attemptId, { ...login, isCodeRight: true });
      return { status: 'password', attemptId, passwordHint: 'It came after the code' };
    },

    'POST auth/telegram/login/password': (call) => {
      const [attemptId, login] = loginOf(call);
      if (!login.isCodeRight || call.body.password !== login.password)
        throw new Refusal(400, 'This password is incorrect.', { code: 'PASSWORD_HASH_INVALID' });
      logins.delete(attemptId);
      const grant = { fullName: 'Mara Lind', email: '', rtmpAddress: RTMP_ADDRESS };
      const connectionId = connectedAccounts.connect(login.accountId, 'telegram', grant);
      return { status: 'done', connectionId, accessToken: newId() };
    },

    'DELETE auth/telegram/login/:attemptId': (call) => {
      const [attemptId] = loginOf(call, call.params.attemptId);
      logins.delete(attemptId);
    },
  };
};
