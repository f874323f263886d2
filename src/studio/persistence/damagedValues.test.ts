/*
 * Damages a saved production one value at a time and expects the opened state to keep the types
 * that the sound one has. The sound record comes from a filled canvas that goes through the real
 * saving code and is parsed back. Six bad values then take the place of the value at each path in
 * turn. Both the opened state and its portrait turn are compared with the sound state, and the
 * differences are gathered before the one assertion, so a failure shows them together.
 */
import { expect, test } from 'vitest';
import { normalizeVarNeloUser } from '../../features/auth/session/studioSession';
import { type Composition, defaultTextStyle, emptyComposition, turnComposition } from '../composition';
import type { StudioState } from '../runtime';
import { createDefaultStudioState, stateParts } from '../studioState';
import { createInitialStudioState } from './createInitialStudioState';
import { saveWorkspaceState } from './savedWorkspace';

/**
 * An account id is needed: without a storage key nothing is written, and savedProduction would
 * then parse an empty text and throw.
 */
const user = normalizeVarNeloUser({ _id: 'ada' });
/**
 * Goes past storage and JSON, so that Infinity reaches the restoring code as it is. JSON would
 * have made it null.
 */
const open = (saved: Record<string, unknown>) =>
  createInitialStudioState({ parts: stateParts, user, saved, offersDeviceSetup: false });

const layer = (id: string) => ({
  id,
  name: `The ${id}`,
  x: 10,
  y: 20,
  w: 300,
  h: 200,
  rotation: 15,
  crop: { x: 0, y: 0, w: 0.5, h: 1 },
  visible: true,
  enabled: true,
  locked: false,
  mediaOwnerId: id,
});
const filter = { id: 'f', kind: 'chromaKey', name: 'Key', enabled: true, settings: {} };
const flags = { enabled: true, visible: true, locked: false };

/** A production with one layer of each kind, and every member that a layer can have. */
const canvas: Partial<Composition> = {
  sources: { customImage: flags, chatBox: flags },
  sourceAssetNames: { customImage: 'old.png' },
  cameraSources: [{ ...layer('camera'), deviceId: 'd', deviceLabel: 'Webcam', filters: [filter] }],
  screenShares: [
    {
      ...layer('screen'),
      captureKind: 'gameCapture',
      desktopSourceName: 'Game',
      desktopSourceIdHint: 'window:1',
      native: true,
      fillFrame: true,
      fillFrameRestoreBox: { x: 1, y: 1, w: 9, h: 9, fill: false },
    },
  ],
  imageLayers: [{ ...layer('image'), url: 'a.png', assetPath: '/a.png' }],
  webSources: [{ ...layer('page'), url: 'https://a.test', width: 1920, height: 1080, refreshSeconds: 5 }],
  mediaSources: [
    { ...layer('film'), kind: 'video', filePath: '/a.mp4', positionSec: 3, audioChannel: 'Film', filters: [filter] },
  ],
  textSources: [{ ...layer('text'), content: 'Hello', style: defaultTextStyle() }],
  drawingStrokes: [{ id: 's', tool: 'draw', color: '#fff', size: 4, brush: 'pen', points: [{ x: 0.5, y: 0.5 }] }],
  layerOrder: ['text', 'camera'],
};

/** As it is written down. The scenes are restored like the canvas, so an empty one is enough. */
const savedProduction = (): Record<string, unknown> => {
  const state: StudioState = { ...createDefaultStudioState(user), ...canvas };
  // Just the layouts are taken from the turn. The canvas that is saved keeps its own orientation.
  const { aspectLayouts } = turnComposition(state, state.aspectLayouts, 'portrait');
  const composition = emptyComposition(state);
  const scene = { id: 'a', name: 'One', composition, createdAt: 1, updatedAt: 2, durationSec: 9 };
  const channels = { ...state.channels, Reaper: { gain: 50, muted: false, type: 'daw-audio', dawHint: {} } };
  let text = '';
  // Catches the written text. A setItem is enough, since saving calls nothing else on the storage.
  const storage = { setItem: (_key: string, given: string) => (text = given) } as unknown as Storage;
  saveWorkspaceState(storage, stateParts, { ...state, aspectLayouts, scenes: [scene], activeScene: 'a', channels });
  return JSON.parse(text);
};

type Path = (string | number)[];
/**
 * Lists a parent before its members: { a: [5] } gives ['a'] and ['a', '0']. Null and plain values
 * have no members, which ends the recursion.
 */
const pathsIn = (value: unknown, path: Path = []): Path[] =>
  Object.entries(typeof value === 'object' && value ? value : {}).flatMap(([name, member]) => [
    [...path, name],
    ...pathsIn(member, [...path, name]),
  ]);
/**
 * Copies what lies along the path and shares the rest, so the production stays sound for the next
 * round. With the path ['a', '1'] and null, { a: [1, 2] } becomes { a: [1, null] }.
 */
const replaced = (value: unknown, [name, ...rest]: Path, bad: unknown): unknown => {
  if (name === undefined) return bad;
  const members = value as Record<string, unknown>;
  if (Array.isArray(value)) return value.with(Number(name), replaced(value[Number(name)], rest, bad));
  return { ...members, [name]: replaced(members[name], rest, bad) };
};

/** Where something is of another type than in a sound production. What is not there at all is a default. */
const faultsIn = (value: unknown, sound: unknown, path = ''): string[] => {
  if (value === undefined || sound === undefined || sound === null) return [];
  // Null and lists are of type 'object' too, so typeof alone would let them pass for records.
  if (typeof value !== typeof sound || value === null || Array.isArray(value) !== Array.isArray(sound)) return [path];
  if (typeof value === 'number') return Number.isFinite(value) ? [] : [path];
  if (typeof value !== 'object') return [];
  const expected = sound as Record<string, unknown>;
  // List entries are compared with the first sound entry, whatever their position. If the sound
  // list is empty, there is nothing to compare with and no fault is told.
  return Object.entries(value).flatMap(([name, member]) =>
    faultsIn(member, Array.isArray(sound) ? sound[0] : expected[name], `${path}.${name}`),
  );
};

test('an unreadable value is dropped, and everything else stays', () => {
  const production = savedProduction();
  const fieldsOf = (state: StudioState) =>
    Object.fromEntries(Object.keys(production).map((name) => [name, state[name as keyof StudioState]]));
  const sound = open(production);
  const faults = new Set<string>();
  for (const path of pathsIn(production)) {
    for (const bad of [null, 7, 'text', {}, [null, 7], Infinity]) {
      const state = open(replaced(production, path, bad) as Record<string, unknown>);
      // Turning computes with the restored layers, so a bad value that opening let through can
      // still show here.
      const turned = turnComposition(state, state.aspectLayouts, 'portrait').composition;
      for (const fault of [...faultsIn(fieldsOf(state), sound), ...faultsIn(fieldsOf(turned), sound)])
        faults.add(`${path.join('.')} = ${JSON.stringify(bad)}: ${fault}`);
    }
  }
  expect([...faults]).toEqual([]);
});
