/*
 * Checks the watermark rules as pure functions first, then the whole cycle of choosing, toggling,
 * resetting and saving against a fake host. `studioOf` builds a real store around that host and
 * records requests and log lines in one list, so that their order can be compared. Host answers
 * carry a changed user and a new token, which is how a test sees what a later step worked with.
 */
import { expect, test } from 'vitest';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { normalizeVarNeloUser } from '../../features/auth/session/studioSession';
import { createNotices, createStore, patch, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createWatermark } from './createWatermark';
import { watermarkDraftOf } from './state';
import { isProductWatermarkUrl, watermarkPreviewPlacement } from './watermark';

// `overlay` lists width, height and right margin. In the first row the short side is 1080, so the
// box is 378 by 172.8. The width limits the 590x96 logo: 96 × 378 / 590 gives 61.5, rounded to 62,
// and the margin is 43.2, rounded to 43.
test.each([
  { output: ['landscape', '1920x1080'], kind: 'varnelo', overlay: [378, 62, 43] },
  { output: ['portrait', '1920x1080'], kind: 'varnelo', overlay: [378, 62, 43] },
  { output: ['landscape', '1280x720'], kind: 'varnelo', overlay: [252, 41, 29] },
  { output: ['landscape', '1920x1080'], kind: 'custom', side: 500, overlay: [173, 173, 43] },
  { output: ['portrait', '1280x720'], kind: 'custom', overlay: [115, 115, 29] },
] as const)('the $kind logo on $output', ({ output: [orientation, resolution], kind, overlay, ...image }) => {
  // The last row has no side, so it covers a custom logo of unknown size, which is placed as a
  // square: 0.16 × 720 gives 115.2, rounded to 115.
  const side = 'side' in image ? image.side : undefined;
  const size = { imageWidth: side, imageHeight: side };
  const placed = watermarkPreviewPlacement({ orientation, resolution, kind, ...size });
  expect([placed.overlayWidth, placed.overlayHeight, placed.right]).toEqual(overlay);
});

// The whole last segment of the path must match, so a known name followed by `.exe` is refused.
test.each([
  ['https://files.example/a/varnelo.jpeg?size=2#x', true],
  ['https://files.example/varnelo-v2.png.exe', false],
  ['https://files.example/own.png?from=/varnelo-v2.png', false],
  ['', false],
])('%s is the product’s own logo: %s', (url, isProduct) => expect(isProductWatermarkUrl(url)).toBe(isProduct));

type Host = NonNullable<VarNeloBridge['watermark']>;
const userWith = (watermarkURL = '', displayLogo = true) =>
  normalizeVarNeloUser({ _id: 'ines', watermarkURL, subscription: { streamingSettings: { displayLogo } } });
const OWN = 'https://files.example/own.png';
const LOGO = { fileName: 'logo.png', filePath: '/logo.png', base64: 'data:logo', previewUrl: 'data:logo' };

/**
 * `more` is spread last into the host, so a test can replace single answers and keep the rest.
 */
const studioOf = (user = userWith(), more: Host = {}) => {
  const store = createStore<StudioState>(createDefaultStudioState(user));
  const asked: string[] = [];
  // The returned token names its step. The next request logs the token it was given, which proves
  // that the steps ran one after another and passed the token on.
  const answering = (name: string, changed: typeof user) => async (request: { token?: string }) => {
    asked.push(`${name} with ${request.token}`);
    return { ok: true as const, token: `after ${name}`, user: changed };
  };
  const actions = createWatermark({
    store,
    host: {
      chooseImage: async () => ({ ok: true, ...LOGO, width: 500, height: 300 }),
      upload: answering('upload', userWith(OWN)),
      display: answering('display', userWith(OWN, false)),
      resetDefault: answering('reset', userWith()),
      ...more,
    },
    canEdit: true,
    token: () => 'first',
    // Stands in for the session: it stores the new user and derives the draft again. While the
    // draft is dirty or saving, `watermarkDraftOf` hands it back untouched, so this call alone
    // does not end an edit.
    updateSessionUser: ({ user: changed }) => {
      const known = changed as typeof user;
      patch(store, { user: known, watermarkDraft: watermarkDraftOf(known, store.getState().watermarkDraft) });
    },
    notices: createNotices(store),
    addLog: (line) => asked.push(line),
  });
  return { store, asked, draft: () => store.getState().watermarkDraft, ...actions };
};

test('saving sends only the changes, each step with the token of the one before', async () => {
  const { asked, draft, ...studio } = studioOf();
  await studio.chooseWatermarkImage();
  studio.toggleWatermarkDisplay(false);
  expect(draft()).toMatchObject({ dirty: true, base64: 'data:logo', localFileName: 'logo.png' });
  // The second save starts while the first is running. The list expected below has a single
  // upload, so the second must send nothing.
  await Promise.all([studio.saveWatermarkSettings(), studio.saveWatermarkSettings()]);
  expect(asked).toEqual(['upload with first', 'display with after upload', '[watermark] settings saved']);
  expect(draft()).toMatchObject({ dirty: false, saving: false, base64: '', watermarkURL: OWN, displayLogo: false });
});

test('the default logo is restored on the service only if it has another one', async () => {
  const own = studioOf(userWith(OWN));
  own.resetWatermarkToDefault();
  // Switching off and on again leaves the display as the account has it, so only the logo can
  // still differ.
  own.toggleWatermarkDisplay(false);
  own.toggleWatermarkDisplay(true);
  expect(own.draft()).toMatchObject({ dirty: true, localFileName: 'VarNelo Default Watermark' });
  await own.saveWatermarkSettings();
  expect(own.asked[0]).toBe('reset with first');

  const usual = studioOf();
  usual.resetWatermarkToDefault();
  usual.toggleWatermarkDisplay(false);
  usual.toggleWatermarkDisplay(true);
  // Here the account had no logo of its own, and the toggles cancel out. The draft must therefore
  // count as unchanged, although a reset was asked for.
  expect(usual.draft().dirty).toBe(false);
});

test('a failed save keeps the draft, and a later choice outlives a slow one', async () => {
  // Replaced each time `upload` is called. The test answers right after starting a save, so the
  // save has to reach `upload` before its first pause; otherwise the awaited promise would never
  // settle.
  let answer = (_fails: boolean) => {};
  const upload = () =>
    new Promise<Awaited<ReturnType<NonNullable<Host['upload']>>>>((settle) => {
      answer = (fails) =>
        settle(fails ? { ok: false, message: 'Offline' } : { ok: true, token: 'new', user: userWith(OWN) });
    });
  const { asked, draft, store, ...studio } = studioOf(userWith(), { upload });
  await studio.chooseWatermarkImage();
  const failing = studio.saveWatermarkSettings();
  answer(true);
  await failing;
  expect(draft()).toMatchObject({ dirty: true, saving: false, base64: 'data:logo' });
  // This `upload` records nothing itself, so the failure's log line is the only entry.
  expect([asked, store.getState().noticeModal?.text]).toEqual([['[watermark] Offline'], 'Offline']);

  // Saves again without choosing the picture anew, which works because the failed attempt kept
  // `base64`.
  const saving = studio.saveWatermarkSettings();
  studio.toggleWatermarkDisplay(false);
  answer(false);
  await saving;
  expect(draft()).toMatchObject({ dirty: true, saving: false, displayLogo: false });
});

// The display answer leaves the account with the logo off. The draft is on again, which equals the
// old account but not the new one, so it has to be compared with the account as saved.
test('a choice that is taken back during its own save can be saved again', async () => {
  const { draft, toggleWatermarkDisplay, saveWatermarkSettings } = studioOf();
  toggleWatermarkDisplay(false);
  const saving = saveWatermarkSettings();
  toggleWatermarkDisplay(true);
  await saving;
  expect(draft()).toMatchObject({ displayLogo: true, dirty: true });
});

test('an unsaved logo stays when the account is read again', async () => {
  const { draft, chooseWatermarkImage } = studioOf();
  await chooseWatermarkImage();
  expect(watermarkDraftOf(userWith(OWN), draft())).toBe(draft());
});

test('a refused picture changes nothing and says why', async () => {
  const message = 'Use a PNG, JPEG or WEBP image for the watermark.';
  const { store, draft, chooseWatermarkImage } = studioOf(userWith(), {
    chooseImage: async () => ({ ok: false, message }),
  });
  const before = draft();
  await chooseWatermarkImage();
  expect(store.getState().noticeModal).toMatchObject({ title: 'Watermark', text: message });
  // Identity, not equality: a refusal must not even replace the draft with an equal copy.
  expect(draft()).toBe(before);
});
