/*
 * Tests the login against a fake Telegram bridge whose requests stay open until the test answers
 * them. That makes it possible to close the dialog while a request is pending. The tests cover
 * refused codes, late answers and the final step, and check them through the store, `cancel` and
 * `onDone`.
 */
import { expect, test, vi } from 'vitest';
import type { TelegramAnswer } from '../../../../bridge/broadcast/platforms';
import { createTelegramLogin } from './telegramLogin';

const code = (attemptId = 'a1'): TelegramAnswer => ({ ok: true, step: { status: 'code', attemptId, codeLength: 5 } });
/**
 * The given fields come last and override the defaults. With the empty message, the error text has
 * to come from the code or status.
 */
const refused = (fields: object): TelegramAnswer => ({ ok: false, authInvalid: false, message: '', ...fields });

/**
 * Builds a login with its dialog already open, plus the handles that a test needs.
 */
const open = () => {
  const waiting: ((answer: TelegramAnswer) => void)[] = [];
  // The three request methods share one queue, answered from the oldest on.
  const step = () => new Promise<TelegramAnswer>((resolve) => waiting.push(resolve));
  // Has to return a promise, because the login attaches a `catch` to it.
  const cancel = vi.fn(async (_request: { attemptId: string }) => ({ ok: true as const }));
  const onDone = vi.fn();
  const telegram = { startPhone: step, submitCode: step, submitPassword: step, cancel };
  const login = createTelegramLogin({ telegram: () => telegram, onDone });
  login.open();
  const submit = async (answer: TelegramAnswer) => {
    // `submit` reaches the bridge before its first wait, so the request is already in the queue on
    // the next line.
    const submitted = login.submit();
    waiting.shift()?.(answer);
    await submitted;
  };
  return { login, state: login.store.getState, waiting, cancel, onDone, submit };
};

test('a wrong code keeps the step, an expired one starts again with the same number', async () => {
  const { login, state, submit, cancel } = open();
  login.type({ phone: '+1 555' });
  await submit(code());
  login.type({ code: '11111' });
  await submit(refused({ code: 'PHONE_CODE_INVALID', status: 400 }));
  expect(state()).toMatchObject({ step: { status: 'code', codeLength: 5 }, code: '' });
  expect(state().error).toContain('not right');
  // Only the status is given here, so this shows that 410 counts as expired without an error code.
  await submit(refused({ status: 410 }));
  expect(state()).toMatchObject({ step: undefined, phone: '+1 555' });
  expect(cancel).toHaveBeenCalledWith({ attemptId: 'a1' });
});

test('an answer after the dialog was closed opens nothing, and its attempt is cancelled', async () => {
  const { login, state, waiting, cancel, onDone } = open();
  const submitted = login.submit();
  login.close();
  // With the dialog open again, `isOpen` cannot reveal that the answer is old; only the request
  // counter can.
  login.open();
  waiting.shift()?.(code('late'));
  await submitted;
  expect(state()).toMatchObject({ isOpen: true, step: undefined, isBusy: false });
  expect(cancel).toHaveBeenCalledWith({ attemptId: 'late' });
  expect(onDone).not.toHaveBeenCalled();
});

test('the last step closes the dialog, clears the fields, and passes on the accounts', async () => {
  const { login, state, submit, onDone } = open();
  login.type({ phone: '+1 555' });
  // The service may finish right after the phone number, without a code or password.
  await submit({ ok: true, step: { status: 'done' }, accounts: [] });
  expect(onDone).toHaveBeenCalledWith([]);
  expect(state()).toMatchObject({ isOpen: false, phone: '' });
});
