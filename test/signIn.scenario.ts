/*
 * Plays sign-in journeys in a browser page against a simulated host: signing in and out,
 * registering, entering a code, completing a profile, and answers that come late. Each test hands
 * `openPage` a table of handlers, swapping or adding entries where it needs a refusal or a delay,
 * and then works the page through labels and keys. The table and `enter` share one remembered
 * account, so calling `enter` before `openPage` starts the page with somebody already signed in.
 * What the page requested is read back from the recorded calls.
 */
import { expect } from 'vitest';
import { ines, tokenOf } from '../src/features/auth/session/tokenFixture';
import { type HostedPage, test } from './harness/page';
import { enterStudio, signOut } from './harness/signedIn';
import { eventually } from './harness/studio';

/**
 * The account travels only inside the token; `user` beside it is null, so the page has to take the
 * account from the token.
 */
const signedIn = (user: object) => ({ ok: true, token: tokenOf(user), user: null });

/** A host that keeps one sign-in, like the real one. */
const createHost = () => {
  // Undefined means that nobody is signed in. It lives outside the page, so `auth.restoreSession`
  // still finds it after a reload, and each call of `createHost` starts with its own.
  let saved: object | undefined;
  const enter = (user: object) => {
    saved = user;
    return signedIn(user);
  };
  // The accepted password has a space at both ends, so a page that trimmed it would be refused.
  // The email also becomes the `_id`, which makes two addresses two different people.
  const handlers = {
    'app.rendererReady': () => {},
    'app.confirmClose': () => {},
    'app.onCloseRequest': () => {},
    'auth.restoreSession': () => (saved ? signedIn(saved) : { ok: false, noSession: true }),
    'auth.refreshSession': () => ({ ok: false }),
    'auth.logout': () => {
      saved = undefined;
      return { ok: true };
    },
    'auth.login': ({ email, password }: { email: string; password: string }) =>
      password === ' right ' ? enter({ ...ines, _id: email, email }) : { ok: false, message: 'That is not right.' },
    'auth.validateField': ({ value }: { value: string }) => ({ ok: true, available: value !== 'taken' }),
    'auth.countryByIp': () => ({ ok: true, countryCode: 'ES', countryName: 'Spain' }),
  };
  return { handlers, enter };
};

/**
 * Only submits. The caller waits for the result, because it may be a message as well as the
 * Studio. `fill` replaces the old text, so an email left over from the last sign-out does no harm.
 */
const logIn = async ({ page }: HostedPage, email: string, password: string) => {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.keyboard.press('Enter');
};
/** The button is there once the Studio is. */
const accountMenu = ({ page }: HostedPage) => page.getByRole('button', { name: 'Account menu' });
const logOut = async (hosted: HostedPage) => {
  await enterStudio(hosted.page);
  await signOut(hosted.page);
};
const callsOf = ({ asked }: HostedPage, name: string) => asked.filter((call) => call.name === name);

test('two people share a computer, and each finds their own preferences', async ({ openPage }) => {
  const hosted = await openPage(createHost().handlers);
  const { page } = hosted;
  const preference = () => page.evaluate(() => localStorage.getItem('varnelo-of-this-test'));

  await logIn(hosted, 'ines@pier9.example', 'wrong');
  await page.getByText('That is not right.').waitFor();
  // A refusal leaves the typed password in its field.
  expect(await page.getByLabel('Password').inputValue()).toBe('wrong');
  await logIn(hosted, 'ines@pier9.example', ' right ');
  await accountMenu(hosted).waitFor();
  // The count goes from two here to three after Omar's sign-in, so the sign-out and the sign-in
  // between the two checks add exactly one call together.
  expect(callsOf(hosted, 'app.rendererReady')).toHaveLength(2);
  await page.evaluate(() => localStorage.setItem('varnelo-of-this-test', 'hers'));

  await logOut(hosted);
  expect(await page.getByLabel('Email').inputValue()).toBe('ines@pier9.example');
  // Her value is already gone at the sign-in form, before the next person enters. It is checked
  // again once Omar is in, and comes back only with her own sign-in.
  expect(await preference()).toBeNull();
  await logIn(hosted, 'omar@pier9.example', ' right ');
  await accountMenu(hosted).waitFor();
  expect(await preference()).toBeNull();
  expect(callsOf(hosted, 'app.rendererReady')).toHaveLength(3);

  await logOut(hosted);
  await logIn(hosted, 'ines@pier9.example', ' right ');
  await accountMenu(hosted).waitFor();
  expect(await preference()).toBe('hers');
  // Reads both storages together, so neither may hold the password or a text containing
  // "signature".
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
  expect(stored).not.toMatch(/right|signature/);
});

test('an account can be created with the keyboard, and a refusal keeps the entries', async ({ openPage }) => {
  const { handlers, enter } = createHost();
  const unconfirmed = { ...ines, isConfirmed: false, verificationChannel: 'email' };
  // The handler reads this at each call, so changing it later turns the next attempt into a
  // success without opening a new page.
  let isDown = true;
  // Registering saves an unconfirmed account, which leads to the code. The code 1234 replaces it
  // with the confirmed one, and that opens the Studio.
  const hosted = await openPage({
    ...handlers,
    'auth.register': () => (isDown ? { ok: false, message: 'Not now.' } : enter(unconfirmed)),
    'auth.verifyOtp': ({ code }: { code: string }) => (code === '1234' ? enter(ines) : { ok: false, message: '' }),
    'auth.resendOtp': () => ({ ok: true }),
  });
  const { page } = hosted;
  // Leaves each field with Tab, so the texts must come in the order in which the keyboard reaches
  // the fields.
  const type = async (...texts: string[]) => {
    for (const text of texts) {
      await page.keyboard.type(text);
      await page.keyboard.press('Tab');
    }
  };
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('name'));

  await page.getByRole('button', { name: 'Create an account' }).press('Enter');
  // Submits the empty form. The focus then has to land in the first field, which is also where the
  // typing below begins.
  await page.keyboard.press('Enter');
  await page.getByText('Full Name is required').waitFor();
  expect(await focused()).toBe('fullName');
  // "taken" is the one value that `auth.validateField` reports as unavailable.
  await type('Inés Ångström', 'taken', 'ines@pier9.example', 'Harbour-9');
  await page.getByText('Username is already in use').waitFor();
  // With the username refused, the form must not move on; it sends the focus back to the field at
  // fault. Once that is corrected, the same button leads to the birthday.
  await page.getByRole('button', { name: 'Continue' }).press('Enter');
  expect(await focused()).toBe('nickname');
  await page.getByLabel('Username').fill('ines');
  await page.getByRole('button', { name: 'Continue' }).press('Enter');
  expect(await focused()).toBe('birthday');

  await page.getByLabel('Date of birth').fill('1990-05-04');
  await page.getByRole('button', { name: 'Change phone prefix, currently Spain +34' }).press('Enter');
  await page.keyboard.type('united k');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // The choice shows in the button's name, and the focus returns to that button. Both may take a
  // moment, hence the polling.
  await eventually(() =>
    page
      .getByRole('button', { name: 'currently United Kingdom' })
      .evaluate((prefix) => prefix === document.activeElement),
  );
  // The leading zero, the space and the letter must all disappear: with the prefix +44 this
  // becomes +447400123456.
  await page.getByLabel('Phone number').fill('07400 123456 x');
  await page.getByLabel('Category').selectOption('Podcast Host');
  await page.getByRole('button', { name: 'Create account' }).click();
  await page.getByText('Please agree to the Terms and Privacy Policy.').waitFor();
  // Without the consent, nothing may reach the host.
  expect(callsOf(hosted, 'auth.register')).toEqual([]);
  await page.getByRole('checkbox').press('Space');
  await page.getByRole('button', { name: 'Create account' }).click();
  await page.getByText('Not now.').waitFor();
  isDown = false;
  await page.getByRole('button', { name: 'Create account' }).click();
  await page.getByRole('heading', { name: 'Enter your code' }).waitFor();
  // Index 1 is the second attempt, sent after the refusal without filling in anything again. The
  // location follows from the country of the phone prefix, and the date 1990-05-04 is sent with
  // the day first, as 04/05/1990.
  expect(callsOf(hosted, 'auth.register')[1]?.request).toEqual({
    nickname: 'ines',
    password: 'Harbour-9',
    fullName: 'Inés Ångström',
    category: 'Podcast Host',
    location: 'United Kingdom',
    email: 'ines@pier9.example',
    phoneNumber: '+447400123456',
    birthday: '04/05/1990',
    legalConsentAccepted: true,
  });

  // Only the first digit names its box. The other three are typed blindly, so the focus has to
  // move on by itself.
  await page.getByLabel('Verification code digit 1').press('9');
  await page.keyboard.type('999');
  await page.keyboard.press('Enter');
  await page.getByText('The code you entered is incorrect.').waitFor();
  await page.getByRole('button', { name: 'Resend code' }).click();
  await page.getByText('A new code was sent to ines@pier9.example.').waitFor();
  // Typed without clicking a box: after the resend, the wrong digits must be gone and the focus
  // must be back at the start.
  await page.keyboard.type('1234');
  await page.keyboard.press('Enter');
  await accountMenu(hosted).waitFor();
});

test('after a restart, the code that came before can be entered, and so can a new one at once', async ({
  openPage,
}) => {
  const { handlers, enter } = createHost();
  // Done before the page opens, so `auth.restoreSession` brings back an account that still waits
  // for its code.
  enter({ ...ines, isConfirmed: false, verificationChannel: 'email' });
  let isTooSoon = true;
  const hosted = await openPage({
    ...handlers,
    'auth.verifyOtp': ({ code }: { code: string }) => (code === '1234' ? enter(ines) : { ok: false, message: '' }),
    'auth.resendOtp': () => (isTooSoon ? { ok: false, message: 'Wait a minute.' } : { ok: true }),
  });
  const { page } = hosted;
  // Nobody has pressed "Resend code" yet: the page asks for a code by itself when it opens, and
  // shows the refusal.
  await page.getByText('Wait a minute.').waitFor();
  await page.keyboard.type('9999');
  await page.keyboard.press('Enter');
  await page.getByText('The code you entered is incorrect.').waitFor();
  // Twice as many presses as there are digits, so Backspace in an empty row must do no harm
  // either.
  for (let digit = 0; digit < 8; digit += 1) await page.keyboard.press('Backspace');

  isTooSoon = false;
  await page.getByRole('button', { name: 'Resend code' }).click();
  await page.getByText('A new code was sent to ines@pier9.example.').waitFor();
  await page.keyboard.type('1234');
  await page.keyboard.press('Enter');
  await accountMenu(hosted).waitFor();
});

test('an account without a birthday is asked for it, and keeps its other data', async ({ openPage }) => {
  const { handlers, enter } = createHost();
  enter({ ...ines, birthday: '' });
  const hosted = await openPage({ ...handlers, 'auth.completeRegistration': () => enter(ines) });
  const { page } = hosted;
  await page.getByRole('heading', { name: 'Complete your profile' }).waitFor();
  // Enter with the birthday still missing must not get past the form, as the next step needs its
  // field.
  await page.keyboard.press('Enter');
  await page.getByLabel('Date of birth').fill('1990-05-04');
  // `count` does not wait, so this check has to follow a step that proves the form is there.
  expect(await page.getByLabel('Phone number').count()).toBe(0);
  await page.getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Finish setup' }).click();
  await accountMenu(hosted).waitFor();
  // The username is already hers, so its availability is not asked.
  expect(callsOf(hosted, 'auth.validateField')).toEqual([]);
  const { nickname, fullName, email, birthday, phoneNumber, location, category } = ines;
  expect(callsOf(hosted, 'auth.completeRegistration')[0]?.request).toMatchObject({
    userId: 'ines',
    formData: { nickname, fullName, email, birthday, phoneNumber, location, category },
  });
});

test('an answer that arrives after signing out does not bring the account back', async ({ openPage }) => {
  const { handlers, enter } = createHost();
  enter({ ...ines, isConfirmed: false });
  // Replaced by the `resolve` of the pending request as soon as the handler runs. The test must
  // therefore see the call before it answers, or the answer would go nowhere.
  let answer = (_: unknown) => {};
  const hosted = await openPage({
    ...handlers,
    'auth.resendOtp': () => ({ ok: true }),
    'auth.verifyOtp': () => new Promise((resolve) => (answer = resolve)),
  });
  const { page } = hosted;
  await page.getByText('Code expires in').waitFor();
  // The whole code goes into the first box, as with a paste, and has to spread over the others.
  await page.getByLabel('Verification code digit 1').fill('1234');
  await page.keyboard.press('Enter');
  await eventually(() => callsOf(hosted, 'auth.verifyOtp').length);
  await page.getByRole('button', { name: 'Sign out' }).click();
  answer(signedIn(ines));
  // The sign-in heading may already be there, so waiting for it alone would prove little. The
  // pause gives the late success time to do its damage first.
  await page.waitForTimeout(300);
  await page.getByRole('heading', { name: 'Sign in to Studio' }).waitFor({ timeout: 1000 });
});

test('of two sign-ins through the browser only the newer one counts', async ({ openPage }) => {
  // Holds the open requests in the order of the clicks: index 0 is Google, index 1 is Facebook.
  const answers: ((answer: unknown) => void)[] = [];
  const hosted = await openPage({
    ...createHost().handlers,
    'auth.socialLogin': () => new Promise((resolve) => answers.push(resolve)),
    'auth.cancelSocialLogin': () => ({ ok: true }),
    'auth.onExternalBrowserOpened': () => {},
  });
  const { page, push } = hosted;
  await page.getByRole('button', { name: 'Continue with Google' }).click();
  await page.getByRole('button', { name: 'Continue with Facebook' }).click();
  await eventually(() => answers.length === 2);
  answers[0]?.({ ok: false, message: 'Google is late.' });
  await push('auth.onExternalBrowserOpened', { provider: 'facebook' });
  await page.getByText('Continue with Facebook in your browser.').waitFor();
  // Checked only after the later event has shown its text, so the earlier answer has had its
  // chance to appear.
  expect(await page.getByText('Google is late.').count()).toBe(0);
  answers[1]?.({ ok: false, cancelled: true, message: 'Cancelled.' });
  await page.getByText('By signing up').waitFor();
  expect(await page.getByText('Cancelled.').count()).toBe(0);
  await page.getByRole('button', { name: 'Forgot password?' }).click();
  await eventually(() => callsOf(hosted, 'auth.cancelSocialLogin').length);
});

test('the Studio waits for tests of the encoders or stays open beside them, and is asked before its window closes', async ({
  openPage,
}) => {
  const { handlers, enter } = createHost();
  enter(ines);
  // Each call of `hardware.prepare` puts its own `resolve` here; until it is called, the tests of
  // the encoders go on.
  let finish = (_: unknown) => {};
  const hosted = await openPage({
    ...handlers,
    'hardware.prepare': () => new Promise((resolve) => (finish = resolve)),
    'hardware.onPreparing': () => {},
  });
  const { page, push } = hosted;
  await accountMenu(hosted).waitFor();
  await push('hardware.onPreparing');
  // Two frames later, the page has drawn its reaction to the event.
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
  // The event came when the Studio was already open, so it must not be covered or closed.
  expect(await accountMenu(hosted).count()).toBe(1);

  // With the next page the host knows in time.
  await page.addInitScript(() => {
    const { varnelo, hearHost } = window as unknown as {
      varnelo: { hardware: { prepare: () => Promise<unknown> } };
      hearHost: (event: string) => void;
    };
    // The original is kept because the replacement still has to make the request, after announcing
    // the event.
    const { prepare } = varnelo.hardware;
    varnelo.hardware.prepare = () => {
      hearHost('hardware.onPreparing');
      return prepare();
    };
  });
  // An init script runs only in pages loaded after it was added.
  await page.reload();
  await page.getByText('Testing your video encoders').waitFor();
  finish({ ok: true });
  await accountMenu(hosted).waitFor();

  // Not awaited here: the listener has to exist before the host pushes its event, and awaiting it
  // now would wait forever.
  const asked = page.evaluate(
    () => new Promise((resolve) => window.addEventListener('varnelo:open-exit', () => resolve(true))),
  );
  await push('app.onCloseRequest');
  expect(await asked).toBe(true);
});
