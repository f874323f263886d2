/*
 * Checks how a preset is merged into a running production. The preset may change the canvas, but
 * it must not turn the frame while a broadcast or a recording runs, nor forget the guests.
 */
import { expect, test } from 'vitest';
import { defaultTextStyle, emptyAspectLayouts, turnComposition } from '../composition';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { patchedWorkspace } from './workspacePatch';

const production = (fields: Partial<StudioState> = {}): StudioState => ({
  ...createDefaultStudioState(null),
  ...fields,
});

test('the boxes of a preset stand in the frame that they were made for', () => {
  const title = { id: 't', name: 'Title', content: 'Hi', style: defaultTextStyle(), x: 20, y: 700, w: 400, h: 100 };
  const preset = { textSources: [title], layerOrder: ['t'], quality: { fps: 60, orientation: 'portrait' as const } };
  expect(patchedWorkspace(production(), preset)).toMatchObject({ orientation: 'portrait', textSources: [title] });
  // On air the frame stays landscape, so the title from the portrait preset must be converted. Its
  // y of 700 has to shrink, or it would land too low in the flatter frame.
  const onAir = patchedWorkspace(production({ isVero: true }), preset);
  expect(onAir.orientation).toBe('landscape');
  expect(onAir.textSources[0]?.y).toBeLessThan(440);
  const recording = patchedWorkspace(production({ isRecordingLocal: true }), preset);
  // fps comes from the preset, the encoder from the state before, and the orientation from the
  // running recording.
  expect(recording.quality).toMatchObject({ fps: 60, orientation: 'landscape', encoder: 'libx264' });
});

test('a preset keeps what is remembered of the guests', () => {
  const ana = { id: 'ana', name: 'Ana', x: 10, y: 20, w: 300, h: 200 };
  // Turning the canvas to portrait moves Ana's landscape box into aspectLayouts, the only place
  // that still knows it.
  const upright = turnComposition(production({ remoteSources: [ana] }), emptyAspectLayouts(), 'portrait');
  const state = production({ ...upright.composition, aspectLayouts: upright.aspectLayouts });
  // The preset brings empty layouts, which must not wipe out that remembered box.
  const { aspectLayouts } = patchedWorkspace(state, { layerOrder: [], aspectLayouts: emptyAspectLayouts() });
  expect(aspectLayouts.landscape).toMatchObject({ remotes: { ana: {} } });
});
