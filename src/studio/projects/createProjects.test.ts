/*
 * Exercises the saving and loading of presets by passing what one simulated computer saved to
 * another and comparing the two states. computer() joins a real store, canvas, workspace patch and
 * projects module to a host that lives in memory, so no disk is needed. A preset travels in the
 * folder object: savePreset writes it there, and loadPreset of a computer that was given the same
 * folder or preset reads it back. Most tests follow that path, then look at the state of the
 * second computer and at the error, info and dialog fields of its projects store.
 */
import { expect, test, vi } from 'vitest';
import type { PlannedAsset } from '../../../bridge/media/projects';
import { localMediaUrl } from '../../config/localMedia';
import { createStore, patch } from '../../store';
import {
  defaultMediaPlaybackSettings,
  defaultTextStyle,
  emptyComposition,
  normalizeMediaMetadata,
  orderedLayerIds,
} from '../composition';
import { addSourceFilter, type SourceFilter } from '../filters';
import { restoredWorkspace } from '../persistence';
import type { StudioState } from '../runtime';
import { createCanvas, createCanvasPreviews } from '../scenes';
import type { StudioAudioChannel } from '../sound';
import { createDefaultStudioState, stateParts } from '../studioState';
import { createProjects } from './createProjects';
import { missingSources } from './missingSources';
import { createWorkspacePatch } from './workspacePatch';

/**
 * The rotation and the partial crop are there so that a place restored without one of its fields
 * does not compare equal: expectations spread the whole box through layer().
 */
const box = { x: 10, y: 20, w: 300, h: 200, rotation: 15, crop: { x: 0.1, y: 0, w: 0.5, h: 1 } };
/**
 * The name follows from the id, so a message about the layer with the id lost must quote "The
 * lost".
 */
const layer = (id: string) => ({ ...box, id, name: `The ${id}`, visible: true });

/**
 * The screen of production() has this rectangle twice, as the crop of its layer and as its border
 * cut, and both must come back.
 */
const borderCut = box.crop;

/**
 * One canvas with many kinds of source, mixing what a preset carries with what belongs to this
 * computer. The four images cover the four kinds of address: a library file, embedded data, an
 * empty one and a web address. The layerOrder names four layers, so the place of the others is
 * left to orderedLayerIds.
 */
const production = (): Partial<StudioState> => ({
  cameras: [{ deviceId: 'here', label: 'Webcam' }],
  cameraSources: [{ ...layer('camera'), deviceId: 'here', devicePort: 'usb-1', enabled: true }],
  screenShares: [
    { ...layer('screen'), desktopSourceId: 'screen:1', desktopSourceName: 'Slides', withSound: true, borderCut },
  ],
  remoteSources: [{ ...layer('ana'), name: 'Ana Lopes' }],
  imageLayers: [
    { ...layer('logo'), url: localMediaUrl('/library/1-logo.JPG'), assetPath: '/library/1-logo.JPG' },
    { ...layer('drawn'), url: 'data:image/webp;base64,AAAA' },
    { ...layer('lost'), url: '' },
    { ...layer('web'), url: 'https://pictures.test/a.png' },
  ],
  textSources: [{ ...layer('text'), content: 'Hello', style: defaultTextStyle(), raisedFrom: 90 }],
  mediaSources: [{ ...layer('film'), kind: 'video', filePath: '/films/a.mp4', stageHidden: true }],
  drawingStrokes: [{ id: 's', tool: 'draw', color: '#fff', size: 4, points: [{ x: 0.5, y: 0.5 }] }],
  layerOrder: ['text', 'logo', 'camera', 'screen'],
  channels: {
    Mic: { gain: 60, muted: false },
    Master: { gain: 40, muted: false, taper: 2 },
    'System Audio': { gain: 30, muted: true },
    'Computer Sound': { gain: 20, muted: false },
    'guest:here': { gain: 50, muted: false, type: 'guest' },
    'guest:away': { gain: 50, muted: false, type: 'guest' },
  },
});

/** A computer with a project, whose folder may be the one of another computer. */
const computer = async (fields: Partial<StudioState>, folder: { preset?: unknown; assets?: PlannedAsset[] } = {}) => {
  // The fields replace whole entries of the default state. A test that passes channels therefore
  // gets exactly those channels and none of the default ones.
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  const manifest = { projectSchemaVersion: 1, name: 'Show', presets: [], assets: [] };
  const answer = async () => ({ ok: true as const, folder: 'Show', dir: '', manifest });
  const host = {
    list: async () => ({ ok: true as const, root: '', projects: [{ folder: 'Show' }] as never }),
    open: answer,
    // Changes the folder object in place, so a caller that holds it, or a second computer built on
    // it, sees the newest preset and assets. One folder holds one preset: the next save overwrites
    // it. An asset with neither a file path nor data is reported as unreadable, as happens for an
    // image with an empty address.
    savePreset: async (_folder: string, preset: unknown, assets: PlannedAsset[] = []) => {
      Object.assign(folder, { preset, assets });
      return {
        ok: true as const,
        preset,
        manifest: { ...manifest, presets: [{ ...(preset as object), file: 'presets/saved.json' }] },
        unreadable: assets.filter((a) => !a.filePath && !a.dataUrl).map((a) => a.fileName),
      };
    },
    loadPreset: vi.fn(async () => ({ ok: true as const, preset: folder.preset })),
    // Answers with a place under /there/ for each wanted path, so assets/a.png becomes
    // /there/assets/a.png. A path that contains "lost" gets no entry, which plays the part of a
    // file the project folder does not have.
    takeAssets: async (_folder: string, wanted: { path: string }[]) => {
      const files = wanted.filter(({ path }) => !path.includes('lost')).map(({ path }) => [path, `/there/${path}`]);
      return { ok: true as const, files: Object.fromEntries(files) };
    },
  };
  const addLog = () => {};
  const page = new EventTarget() as Window;
  // Sharing a screen succeeds, but no source has a stream, so the canvas works here without any
  // capture running.
  const captures = { share: () => true, streamOf: () => null };
  const canvas = createCanvas({ store, previews: createCanvasPreviews(page), captures, addLog });
  // The canvas must exist first because its methods are handed on to the workspace patch, whose
  // result the projects module then uses to apply a preset. All of them work on one store, which
  // is why undoCanvas can be checked after a load.
  const { applyWorkspacePatch } = createWorkspacePatch({ ...canvas, store, saveNow: () => {}, addLog });
  const projects = createProjects({
    restoredWorkspace: (saved) => restoredWorkspace(stateParts, saved),
    host,
    store,
    addLog,
    applyWorkspace: applyWorkspacePatch,
    // Nothing is on air in these tests. The empty composition is made from the current state at
    // each call, not once at the start.
    onAir: () => ({ composition: emptyComposition(store.getState()), outgoing: [] }),
    // A file exists on this computer if its path begins with /here/. The clip of production() lies
    // in /films/ and therefore counts as missing, whichever computer loads it.
    isFileThere: async (filePath) => filePath.startsWith('/here/'),
    notices: { showNoticeModal: () => {} },
  });
  // Awaited before anything is returned, so a test can save or load at once in an open project.
  await projects.actions.openProject('Show');
  const state = store.getState;
  // The state entry is the getter itself. Call it again after each change, since a result kept
  // from before a load still shows the old canvas.
  return { ...projects.actions, ...canvas.actions, projects: projects.store, store, state, host, folder };
};

/**
 * The tests load the result as "evening", but the host ignores that id and returns whatever its
 * folder holds. It is therefore the preset passed to computer() that decides what is loaded.
 */
const saved = async () => {
  const first = await computer(production());
  await first.savePreset('Evening');
  return { first, ...first.folder };
};

test('a preset opens on another computer with every text, picture and place, and names what is missing', async () => {
  const { first, preset, assets } = await saved();
  expect(first.projects.getState().error).toMatch(/2 assets .* could not be read: "The lost"/);
  // Library paths, window titles, embedded pictures, ports and names of guests mean something on
  // the first computer only, or are private to it, so none of them may appear anywhere in the
  // saved text.
  expect(JSON.stringify(preset)).not.toMatch(/library|Slides|data:|usb-1|withSound|Ana Lopes/);
  const paths = assets?.map(({ path }) => path) ?? [];
  // The pattern cuts the part between the last hyphen and the extension, so logo-abc.jpg is
  // compared as logo.jpg. The extension is written in lower case, the picture with data has no
  // file path, and the one with an empty address falls back to png. The web picture needs no
  // asset, which is why three entries are expected for four images.
  expect(assets?.map(({ path, filePath }) => [path.replace(/-\w+\./, '.'), filePath])).toEqual([
    ['assets/images/logo.jpg', '/library/1-logo.JPG'],
    ['assets/images/drawn.webp', undefined],
    ['assets/images/lost.png', undefined],
  ]);

  // The second computer receives the preset without the list of assets. It must ask the host for
  // the files by the paths that the preset itself contains.
  const second = await computer({}, { preset });
  await second.loadPreset('evening');
  const state = second.state();
  expect(state).toMatchObject({
    textSources: [{ ...layer('text'), content: 'Hello', raisedFrom: 90 }],
    imageLayers: [
      {
        ...layer('logo'),
        url: localMediaUrl(`/there/${paths[0]}`),
        assetPath: `/there/${paths[0]}`,
      },
      { ...layer('drawn'), assetPath: `/there/${paths[1]}` },
      { ...layer('lost'), url: '' },
      { ...layer('web'), url: 'https://pictures.test/a.png' },
    ],
    cameraSources: [{ ...layer('camera'), deviceLabel: 'Webcam', enabled: false, waitsForChoice: true }],
    screenShares: [{ ...layer('screen'), borderCut, unresolved: true, waitsForChoice: true }],
    mediaSources: [{ ...layer('film'), stageHidden: true }],
    drawingStrokes: [{ id: 's' }],
  });
  // Guests do not travel with a preset, so the order must be the same once ana is taken out of it.
  expect(orderedLayerIds(state)).toEqual(orderedLayerIds(first.state()).filter((id) => id !== 'ana'));
  // The logo and the drawing are absent from this list because the host delivered their files. The
  // screen and the camera wait for a choice, the lost picture has no file, and the clip is not
  // under /here/.
  expect(missingSources(state).map(({ source }) => source.id)).toEqual(['screen', 'camera', 'lost', 'film']);
});

test('filters bring their files, and nobody sees another file of this computer through one', async () => {
  const chain = ['lut', 'imageMask', 'imageMask'].reduce<SourceFilter[]>(addSourceFilter, []);
  // These belong to the three filters by position: a table from the library, a mask with embedded
  // data and a mask without a picture.
  const addresses = [localMediaUrl('/library/1-warm.cube'), 'data:image/png;base64,AAAA', ''];
  const filters = chain.map((filter, index) => {
    const file = { [filter.kind === 'lut' ? 'lut' : 'image']: addresses[index] ?? '' };
    return { ...filter, id: `f${index}`, settings: { ...filter.settings, ...file } };
  });
  const first = await computer({ cameraSources: [{ ...layer('camera'), deviceId: 'here', filters }] });
  await first.savePreset('Evening');
  const { preset, assets } = first.folder as { preset: { workspace: StudioState }; assets: PlannedAsset[] };
  // Three filters give two assets, because an empty address has no file to bring along.
  const [warm = '', drawn = ''] = assets.map(({ path }) => path);
  expect(assets).toMatchObject([{ filePath: '/library/1-warm.cube' }, { dataUrl: addresses[1] }]);
  expect([warm, drawn]).toEqual([expect.stringMatching(/\.cube$/), expect.stringMatching(/\.png$/)]);

  // Opens the given preset on a fresh computer and returns the file of each filter in the order of
  // the chain. The ?? passes over a missing table but keeps an empty string, so a dropped file
  // shows up as '' in the result.
  const filesAfter = async (saved: unknown) => {
    const { loadPreset, state } = await computer({}, { preset: saved });
    await loadPreset('evening');
    return state().cameraSources[0]?.filters?.map(({ settings }) => settings.lut ?? settings.image);
  };
  const there = (path: string) => localMediaUrl(`/there/${path}`);
  expect(await filesAfter(preset)).toEqual([there(warm), there(drawn), '']);
  // Puts an address of this computer where the preset had a path inside the project. That one
  // filter must lose its file, while the mask beside it still gets its own.
  const stolen = JSON.stringify(preset).replace(warm, localMediaUrl('/home/private.png'));
  expect(await filesAfter(JSON.parse(stolen))).toEqual(['', there(drawn), '']);

  // The same filter with another table, in a second preset of this project.
  const cold = { lut: localMediaUrl('/library/2-cold.cube') };
  const changed = filters.map((filter, index) => (index === 0 ? { ...filter, settings: cold } : filter));
  first.setSourceFilters({ kind: 'camera', id: 'camera' }, changed);
  await first.savePreset('Morning');
  // Another table must get another path. Under the old one it would take the place of the file
  // that the first preset refers to.
  expect(first.folder.assets?.map(({ path }) => path === warm)).toEqual([false, false]);
});

test('a new preset needs a name of its own; "Save over" replaces the one that has it', async () => {
  const { savePreset, projects, folder, store } = await computer({ streamTitle: 'First night' });
  await savePreset('Act 1');
  patch(store, { streamTitle: 'Second night' });
  // Spaces around a name do not make it a new one: the name is compared and quoted without them.
  expect(await savePreset(' Act 1 ')).toBe(false);
  expect(projects.getState().error).toBe(
    'A preset named "Act 1" already exists. To replace it, choose “Save over” in its menu.',
  );
  // The refusal comes before anything is written, so the folder still holds the first title.
  expect(folder.preset).toMatchObject({ workspace: { streamTitle: 'First night' } });
  // With the id of the existing preset as second argument, the same name is accepted and the
  // content is replaced.
  expect(await savePreset('Act 1', projects.getState().selectedPresetId)).toBe(true);
  expect(folder.preset).toMatchObject({ workspace: { streamTitle: 'Second night' } });
});

test('a preset of a thousand layers is neither loaded nor saved', async () => {
  const textSources = Array.from({ length: 1000 }, (_, index) => ({
    ...layer(`text${index}`),
    content: 'Hello',
    style: defaultTextStyle(),
  }));
  const first = await computer({ textSources });
  const refusal = 'A preset holds up to 500 layers. This one has 1000.';
  expect([await first.savePreset('Evening'), first.projects.getState().error]).toEqual([false, refusal]);
  // Written by hand, because savePreset has just refused to produce a preset of this size. Loading
  // must check the limit for itself.
  const preset = { presetSchemaVersion: 1, id: 'evening', name: 'Evening', workspace: { textSources } };
  const second = await computer({}, { preset });
  expect([await second.loadPreset('evening'), second.projects.getState().error]).toEqual([false, refusal]);
  expect(second.state().textSources).toEqual([]);
});

test('undo does not mix a loaded canvas with the one before it', async () => {
  // Switched on before the computers are built, so that work they put off by a timer can be
  // finished on demand, before and after the load.
  vi.useFakeTimers();
  const { preset } = await saved();
  const second = await computer({}, { preset });
  second.addTextSource({ content: 'Before' });
  vi.runAllTimers();
  await second.loadPreset('evening');
  vi.runAllTimers();
  vi.useRealTimers();
  // There is no step to go back to after the load, so undoCanvas returns false. The list must
  // match in length as well, which proves that the text added before the load is gone.
  expect([second.undoCanvas(), second.state().textSources]).toMatchObject([false, [{ content: 'Hello' }]]);
});

test('the mix is set on the inputs that are there and that return, and no microphone opens', async () => {
  const { preset } = await saved();
  const channels = {
    Mic: { gain: 10, muted: true },
    Piano: { gain: 20, muted: false, type: 'audio-interface' },
    Master: { gain: 75, muted: false, taper: 2 },
    'guest:here': { gain: 75, muted: true, type: 'guest' },
  };
  const restingChannels = {
    'Computer Sound': { gain: 75, muted: false, isOnAir: false },
    'guest:away': { gain: 75, muted: true },
  };
  const second = await computer({ channels, restingChannels }, { preset });
  await second.loadPreset('evening');
  // The gains come from the preset, 60 for the microphone and 50 for the guest, yet both stay
  // muted as they were here, although the preset has them open. Piano is not in the preset and
  // keeps everything. The exact comparison also proves that inputs which are away were not added
  // to the mixer.
  expect(second.state().channels).toEqual({
    Mic: { gain: 60, muted: true, monitoring: false },
    Piano: channels.Piano,
    Master: { gain: 40, muted: false, taper: 2, monitoring: false },
    'guest:here': { gain: 50, muted: true, type: 'guest', monitoring: false },
  });
  // Settings for inputs that are away wait here until they return. System Audio had no entry
  // before and gets one, while the guest who is away takes the new gain but stays muted.
  expect(second.state().restingChannels).toMatchObject({
    'System Audio': { gain: 30, muted: true },
    'Computer Sound': { gain: 20, muted: false, isOnAir: false },
    'guest:away': { gain: 50, muted: true },
  });
});

const OFF_AIR = { isOnAir: false };
/** What the preset says, what is set here, and what the audience then gets. A channel without settings is away. */
test.each<[string, Partial<StudioAudioChannel>, Partial<StudioAudioChannel> | undefined, object]>([
  ['Mic', { muted: false, mono: false }, { muted: true, mono: true }, { muted: true, mono: true }],
  ['Mic', { muted: true }, { muted: false }, { muted: true }],
  ['Mic', { gain: 60 }, { gain: 3 }, { muted: true, gain: 60 }],
  ['Piano', {}, { type: 'audio-interface', ...OFF_AIR }, OFF_AIR],
  ['Keys', {}, { type: 'daw-audio', muted: true }, { muted: true }],
  ['Master', {}, { muted: true }, { muted: true }],
  ['OBS Audio', {}, { muted: true }, { muted: true }],
  ['Computer Sound', {}, { muted: true, ...OFF_AIR }, { muted: true, ...OFF_AIR }],
  ['Computer Sound', {}, undefined, { muted: false }],
  ['guest:ana', OFF_AIR, { type: 'guest', isOnAir: true }, { isOnAir: true }],
  ['System Audio', {}, { muted: true, ...OFF_AIR }, { muted: false, isOnAir: true }],
  ['media:click', OFF_AIR, undefined, { muted: false, ...OFF_AIR }],
  ['media:click', OFF_AIR, {}, OFF_AIR],
  ['media:click', { muted: true }, { muted: false }, { muted: true }],
  // The music of another scene, which plays on Vero.
  ['media:music', { muted: true, gain: 20 }, {}, { muted: false, gain: 60 }],
])('%s of a preset, %j, where it is %j', async (name, saved, here, expected) => {
  // Both sides start from this, and each row lists the differences. In the third row the preset
  // says 60 and the microphone stands at 3, so it takes the 60 but is muted, since it would
  // otherwise become much louder at once.
  const open = { gain: 60, muted: false };
  const folder: { preset?: unknown } = {};
  // The saved preset contains the clip click but no clip music. The settings of media:music here
  // therefore stay at 60 and open, although the preset says 20 and muted.
  const mediaSources = [{ ...layer('click'), kind: 'audio' as const, filePath: '/sounds/click.wav' }];
  const first = await computer({ mediaSources, channels: { [name]: { ...open, ...saved } } }, folder);
  await first.savePreset('Evening');
  // An undefined entry means that the mixer has no such channel, and the result is then read from
  // the resting channels. An empty object is different: the channel is there with the common
  // settings.
  const second = await computer({ channels: here ? { [name]: { ...open, ...here } } : {} }, folder);
  await second.loadPreset('evening');
  const { channels, restingChannels } = second.state();
  expect((here ? channels : restingChannels)[name]).toMatchObject(expected);
});

test('a microphone that the mixer does not have is named, and not added', async () => {
  const folder: { preset?: unknown } = {};
  const open = { gain: 60, muted: false };
  const lavalier = { ...open, type: 'manual-external' };
  const first = await computer({ channels: { Mic: open, 'Lavalier 2': lavalier } }, folder);
  await first.savePreset('Talk');
  const second = await computer({ channels: { Mic: open } }, folder);
  await second.loadPreset('talk');
  // The exact comparison shows that Lavalier 2 was left out. The message below is the one place
  // where the operator learns of it.
  expect(second.state().channels).toEqual({ Mic: { ...open, monitoring: false } });
  expect(second.projects.getState().info).toBe(
    'Loaded "Talk". Not in the mixer yet: "Lavalier 2". Choose “Add input” there.',
  );
});

test('the channel of a DAW comes with its preset and waits for the DAW; one that is there keeps its own', async () => {
  const keys = {
    gain: 50,
    muted: true,
    type: 'daw-audio',
    dawHint: { hostProcessName: 'Little DAW', trackName: 'Keys' },
  };
  const folder: { preset?: unknown } = {};
  const first = await computer({ channels: { Keys: keys } }, folder);
  await first.savePreset('Evening');
  const second = await computer({}, folder);
  await second.loadPreset('evening');
  expect(second.state().channels.Keys).toMatchObject(keys);
  const own = { ...keys, gain: 75, dawHint: { hostProcessName: 'Other DAW', trackName: 'Keys' } };
  const third = await computer({ channels: { Keys: own } }, folder);
  await third.loadPreset('evening');
  // Just the gain is taken over, 50 in place of 75. The channel stays connected to the DAW it had
  // here.
  expect(third.state().channels.Keys).toMatchObject({ ...own, gain: 50 });
});

test.each([
  { name: 'played in the same way is the same clip', more: {}, isOwn: false },
  { name: 'from another file is one of its own', more: { filePath: '/films/b.mp4' }, isOwn: true },
  { name: 'at another speed, too', more: { settings: { rate: 2 } as never }, isOwn: true },
])('a clip of a preset that is $name', async ({ more, isOwn }) => {
  const { preset } = await saved();
  // The differences come last and so override the file or the settings. With none, the clip here
  // equals the saved one, and the loaded clip may keep the id film.
  const film = { ...layer('film'), kind: 'video' as const, filePath: '/films/a.mp4', ...more };
  const { loadPreset, state } = await computer({ mediaSources: [film] }, { preset });
  await loadPreset('evening');
  const [loaded] = state().mediaSources;
  expect([loaded?.filePath, loaded?.id !== 'film']).toEqual(['/films/a.mp4', isOwn]);
  // A clip that received a new id must also stand under it in the order of layers.
  expect(orderedLayerIds(state())).toContain(loaded?.id);
});

const sceneWith = (id: string, composition: Partial<StudioState> = {}) =>
  ({
    id,
    name: id,
    composition: { screenShares: [], mediaSources: [], ...composition },
    createdAt: 0,
    updatedAt: 0,
  }) as never;

// The scenes are compared after the load to show that opening a preset neither switches the scene
// nor rewrites the stored ones.
test('a preset is loaded into the current scene, or not at all if another one was opened meanwhile', async () => {
  const { preset } = await saved();
  const scenes = ['main', 'talk'].map((id) => sceneWith(id));
  const second = await computer({ scenes, activeScene: 'talk' }, { preset });
  await second.loadPreset('evening');
  expect(second.state()).toMatchObject({ activeScene: 'talk', scenes });

  const third = await computer({ scenes, activeScene: 'talk' }, { preset });
  // Left pending on purpose. The scene changes while the load still waits for the host, so the
  // load must notice this when it continues and apply nothing.
  const loading = third.loadPreset('evening');
  patch(third.store, { activeScene: 'main' });
  expect([await loading, third.state().textSources]).toEqual([false, []]);
  expect(third.projects.getState().error).toContain('you opened another scene meanwhile');
});

test('a preset has a screen of its own beside one that another scene shares, and takes over a web page that runs', async () => {
  const { preset, first } = await saved();
  const scenes = [sceneWith('talk', { screenShares: first.state().screenShares }), sceneWith('demo')];
  const page = { ...layer('board'), url: 'https://league.test/', width: 1920, height: 1080 };
  const second = await computer({ scenes, activeScene: 'demo', webSources: [page] as never }, { preset });
  await second.loadPreset('evening');
  const [screen] = second.state().screenShares;
  expect(screen?.name).toBe('The screen');
  // The scene talk already uses the id screen. The loaded screen needs an id and a media owner of
  // its own, or the two scenes would share one source.
  expect([screen?.id, screen?.mediaOwnerId]).not.toContain('screen');
  expect(second.state().layerOrder).toContain(screen?.id);

  patch(second.store, { webSources: [page, { ...page, id: 'twin' }] as never });
  await second.savePreset('Board');
  const own = expect.stringMatching(/^web-/);
  // A running page is taken over if address and size agree, and by one layer: the first gets the
  // owner "running", its twin a new one. With another address, or a width of 1280 instead of 1920,
  // both pages start anew.
  for (const [running, pages] of [
    [page, ['running', own]],
    [{ ...page, url: 'https://cup.test/' }, [own, own]],
    [{ ...page, width: 1280 }, [own, own]],
  ] as const) {
    patch(second.store, { webSources: [{ ...running, mediaOwnerId: 'running' }] as never });
    await second.loadPreset('board');
    expect(second.state().webSources.map(({ mediaOwnerId }) => mediaOwnerId)).toEqual(pages);
  }
});

test('a camera of a copied scene is chosen for one of the two, and nothing changes in the other', async () => {
  const { preset, first } = await saved();
  const { cameraSources } = first.state();
  const scenes = [sceneWith('talk', { cameraSources }), sceneWith('demo')];
  const second = await computer({ scenes, activeScene: 'demo', cameraSources }, { preset });
  await second.loadPreset('evening');
  const [camera] = second.state().cameraSources;
  expect(camera).toMatchObject({ ...layer('camera'), id: expect.stringMatching(/^camera-/), waitsForChoice: true });
  expect(second.state().layerOrder).toContain(camera?.id);
  // Compared by identity: the list of scenes is still the same object, so the load wrote nothing
  // into the other scene.
  expect(second.state().scenes).toBe(scenes);
});

test.each([
  [
    'that was found here for another scene goes on',
    { filePath: '/here/a.mp4', seconds: 60 },
    { id: 'film', filePath: '/here/a.mp4', missing: false, settings: { startSec: 5, endSec: 20 } },
  ],
  [
    'whose file here has another length plays the whole file',
    { filePath: '/here/a.mp4', seconds: 12 },
    { filePath: '/here/a.mp4', settings: { startSec: 0, endSec: 0 } },
  ],
  [
    'with another file here still waits for its own',
    { filePath: '/here/b.mp4', seconds: 60 },
    { filePath: '/films/a.mp4', missing: true },
  ],
])('on another computer, a clip %s', async (_which, { filePath, seconds }, expected) => {
  // The duration decides whether a file found here passes for the saved one. The preset is saved
  // with 60 seconds and a cut from 5 to 20. A file of 12 seconds cannot hold that cut, so start
  // and end go back to 0.
  const lasting = (durationSec: number) => ({ metadata: { ...normalizeMediaMetadata({}), durationSec } });
  const settings = { ...defaultMediaPlaybackSettings(), startSec: 5, endSec: 20 };
  const films = production().mediaSources?.map((film) => ({ ...film, settings, ...lasting(60) })) ?? [];
  const folder: { preset?: unknown } = {};
  await (await computer({ ...production(), mediaSources: films }, folder)).savePreset('Evening');
  // The same clip as in the preset, but with the path and length of the row. It sits in the scene
  // talk, while the preset is loaded into demo, so its file has to be found through another scene.
  const mediaSources = films.map((film) => ({ ...film, filePath, ...lasting(seconds) }));
  const scenes = [sceneWith('talk', { mediaSources }), sceneWith('demo')];
  const second = await computer({ scenes, activeScene: 'demo' }, folder);
  await second.loadPreset('evening');
  expect(second.state().mediaSources).toMatchObject([expected]);
});

test('in a recording, a preset changes neither its format nor its sound, nor the screens, and no guest moves', async () => {
  const folder: { preset?: unknown } = {};
  const mixOf = (gain: number, muted: boolean) => ({ Mic: { gain, muted }, Master: { gain, muted } });
  const first = await computer(
    { studioScreenMode: 'single', screenShareSound: true, fadeSeconds: 2, channels: mixOf(20, true) },
    folder,
  );
  patch(first.store, { quality: { ...first.state().quality, orientation: 'portrait' }, orientation: 'portrait' });
  // The bar covers x 20 to 520 and y 800 to 900. The box of the title, x 40 to 440 and y 820 to
  // 880, lies within that, which makes the bar the background of the title.
  const bar = { ...layer('bar'), url: 'https://pictures.test/bar.png', x: 20, y: 800, w: 500, h: 100, rotation: 0 };
  const name = { ...layer('name'), content: 'Ana', style: defaultTextStyle(), x: 40, y: 820, w: 400, h: 60 };
  patch(first.store, { imageLayers: [bar], textSources: [name], layerOrder: ['bar', 'name'] });
  await first.savePreset('Upright');
  const ana = { ...layer('ana'), relayId: 'ana' };
  const here = {
    studioScreenMode: 'studio',
    screenShareSound: false,
    orientation: 'landscape',
    channels: mixOf(60, false),
  } as const;
  const second = await computer({ ...here, isRecordingLocal: true, remoteSources: [ana] }, folder);
  await second.loadPreset('upright');
  // The fade of 2 seconds does come from the preset. Mode, screen sound, format and mix stay as
  // they were when the recording began, and the guest keeps the same place.
  expect(second.state()).toMatchObject({ ...here, fadeSeconds: 2, remoteSources: [ana] });
  // A title at the very front stays readable, and keeps what it is written on.
  expect(orderedLayerIds(second.state())).toEqual(['ana', 'bar', 'name']);
});

test('the guests stay in front and inside the picture; the title of tonight and Vero Mode stay', async () => {
  const folder: { preset?: unknown } = {};
  const room = { ...layer('room'), url: 'https://pictures.test/room.png' };
  const first = await computer({ imageLayers: [room], streamTitle: 'Last month', veroSync: true }, folder);
  patch(first.store, { quality: { ...first.state().quality, orientation: 'portrait' }, orientation: 'portrait' });
  await first.savePreset('Upright');
  // The right edge lies at 680 + 250 = 930. That fits a landscape canvas but is beyond the 540
  // that the portrait preset allows, so each guest has to be moved in.
  const guest = (id: string) => ({ ...layer(id), relayId: id, x: 680, y: 300, w: 250, h: 140, rotation: 0 }) as never;
  const second = await computer(
    { remoteSources: [guest('ana'), guest('ben')], layerOrder: ['ben', 'ana'], streamTitle: 'Tonight' },
    folder,
  );
  await second.loadPreset('upright');
  const state = second.state();
  // The background of the preset goes behind both guests, who keep their own order, ben before
  // ana.
  expect(orderedLayerIds(state).filter((id) => ['room', 'ana', 'ben'].includes(id))).toEqual(['room', 'ben', 'ana']);
  for (const { x, w } of state.remoteSources) expect(x + w).toBeLessThanOrEqual(540);
  expect(state).toMatchObject({ orientation: 'portrait', streamTitle: 'Tonight', veroSync: false });
});

test.each<[string, Partial<StudioState>]>([
  ['is live', { isVero: true }],
  ['starts', { isStartingVero: true }],
  ['is being recovered', { recoveryBanner: { phase: 'recovering', message: '' } }],
  ['in the webinar runs', { system: 'varbinar', remoteProduction: { webinar: { state: 'open' } } as never }],
])('nothing is loaded while a broadcast %s, also when that begins during the load', async (_what, broadcast) => {
  const { preset } = await saved();
  const refusal = expect.stringMatching(/^(Stop the live stream|End the webinar) before loading/);
  const second = await computer(broadcast, { preset });
  expect([second.mayLoadPreset(), second.projects.getState().error]).toEqual([false, refusal]);
  expect(await second.loadPreset('evening')).toBe(false);
  // The refusal comes before the host is asked, so no file is read for a load that cannot be
  // applied.
  expect(second.host.loadPreset).not.toHaveBeenCalled();

  const third = await computer({}, { preset });
  expect(third.mayLoadPreset()).toBe(true);
  const loading = third.loadPreset('evening');
  // While a load is under way, saving is refused, too. The canvas is about to be replaced, and a
  // save at this moment could catch either one.
  expect(await third.savePreset('Meanwhile')).toBe(false);
  patch(third.store, broadcast);
  const before = third.state();
  expect(await loading).toBe(false);
  // The very same state object, so the load that was overtaken by the broadcast changed nothing.
  // The store of the projects must also be free again, with busy back to false.
  expect(third.state()).toBe(before);
  expect(third.projects.getState()).toMatchObject({ busy: false, error: refusal });
});

test('the dialog returns for the next missing source once one is fixed, and works with damaged sources', async () => {
  const { preset } = await saved();
  const second = await computer({}, { preset });
  await second.loadPreset('evening');
  const [screen] = missingSources(second.state());
  if (!screen) throw new Error('The screen is missing.');
  second.fixMissing(screen);
  // A new list with the same content sets off the watchers without repairing anything. The dialog
  // must stay closed until the screen itself is no longer missing.
  patch(second.store, { imageLayers: [...second.state().imageLayers] });
  expect(second.projects.getState().isOpen).toBe(false);
  patch(second.store, { screenShares: [] });
  expect(second.projects.getState().isOpen).toBe(true);

  const [camera] = missingSources(second.state());
  if (!camera) throw new Error('The camera is missing.');
  second.fixMissing(camera);
  // The broadcast begins in the same change that removes the camera, and the dialog must not open
  // over a live program.
  patch(second.store, { isVero: true, cameraSources: [] });
  expect(second.projects.getState().isOpen).toBe(false);
  patch(second.store, { isVero: false });
  second.fixMissing(camera);
  // Another scene has other sources, so a change of scene does not count as a repair and does not
  // bring the dialog back.
  patch(second.store, { activeScene: 'another', cameraSources: [] });
  expect(second.projects.getState().isOpen).toBe(false);

  // Each field has a wrong type or an impossible value. The load still succeeds: damaged entries
  // are dropped, the resolution returns to its default, and the fade of a billion seconds is cut
  // to 30.
  const workspace = {
    cameraSources: [null, { id: 7 }],
    textSources: 'x',
    quality: { resolution: 'x' },
    channels: [1],
    fadeSeconds: 1e9,
  };
  const third = await computer({}, { preset: { ...(preset as object), workspace } });
  expect(await third.loadPreset('evening')).toBe(true);
  expect(third.state()).toMatchObject({
    cameraSources: [],
    textSources: [],
    quality: { resolution: '1920x1080' },
    fadeSeconds: 30,
  });
});
