/*
 * Checks which features `readStudioCapabilities` offers for different bridges. The tests start
 * from a bridge in which every declared member is a function, then take members away, change the
 * runtime or deny a capability. `featuresOf` reduces the result to the names of the features that
 * are on.
 */
import { expect, test } from 'vitest';
import { desktopRuntime, mainWindowBridge, type VarNeloBridge } from '../../bridge/mainWindow';
import { readStudioCapabilities, type StudioFeature } from './studioCapabilities';

const act = () => {};
/** A bridge with every declared member, like that of the desktop program. */
const wholeBridge = Object.fromEntries(
  Object.entries(mainWindowBridge).map(([space, { members }]) => [
    space,
    Object.fromEntries(Object.keys(members).map((name) => [name, act])),
  ]),
) as VarNeloBridge;

const featuresOf = (varnelo: object | undefined, open?: unknown): StudioFeature[] => {
  const capabilities = readStudioCapabilities({ varnelo: varnelo as VarNeloBridge, open });
  // The result also holds the strings `runtime` and `label`; comparing with `true` drops them.
  return Object.entries(capabilities)
    .filter(([, value]) => value === true)
    .map(([name]) => name as StudioFeature);
};
/**
 * Copies the whole desktop bridge but leaves the named members out of one space. The shared
 * `wholeBridge` stays unchanged.
 */
const without = (space: keyof VarNeloBridge, ...names: string[]) => ({
  ...wholeBridge,
  runtime: desktopRuntime,
  [space]: Object.fromEntries(Object.entries(wholeBridge[space] ?? {}).filter(([name]) => !names.includes(name))),
});

test('the whole desktop bridge offers everything', () => {
  // Counts the entries of `PRESENCE`, so this number and the 23 below change when a feature is
  // added or removed.
  expect(featuresOf({ ...wholeBridge, runtime: desktopRuntime })).toHaveLength(24);
});

test('a page without a bridge is a web page that can open a window', () => {
  expect(readStudioCapabilities({ open: act })).toMatchObject({ runtime: 'web', label: 'Web Studio' });
  // A browser page opens the monitor window with its own `open`, so this feature needs no bridge.
  expect(featuresOf(undefined, act)).toEqual(['programMonitorWindow']);
});

test('a web page never gets desktop features, even if its bridge has the functions', () => {
  const web = featuresOf({ ...wholeBridge, runtime: { kind: 'web' } }, act);
  expect(web).not.toContain('desktopSourcePicker');
  expect(web).toContain('remoteContributionInvites');
});

test.each([
  { feature: 'socialSignIn', bridge: without('auth', 'socialLogin') },
  { feature: 'remoteContributionInvites', bridge: without('production', 'listBackstageMessages') },
  { feature: 'nativeFfmpeg', bridge: without('stream', 'writePreviewChunk', 'writeVideoChunk') },
  {
    feature: 'thirdPartyRtmpIngest',
    bridge: { ...wholeBridge, runtime: { kind: 'desktop', capabilities: { thirdPartyRtmpIngest: false } } },
  },
])('$feature is off when a method is missing or the bridge denies it', ({ feature, bridge }) => {
  expect(featuresOf(bridge)).not.toContain(feature);
  // One less than 24 shows that nothing else was lost with the feature.
  expect(featuresOf(bridge)).toHaveLength(23);
});

test('one chunk writer is enough for the desktop encoder', () => {
  // Only `writeVideoChunk` is left here, while the table above removes both writers.
  expect(featuresOf(without('stream', 'writePreviewChunk'))).toContain('nativeFfmpeg');
});
