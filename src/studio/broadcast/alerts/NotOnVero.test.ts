import { expect, test } from 'vitest';
import { cloneComposition, type RemoteSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { namesNotOnVero } from './NotOnVero';

const place = { x: 0, y: 0, w: 960, h: 540, visible: true, enabled: true };
const closed = { channels: { Master: { gain: 75, muted: true } } };

test.each<[when: string, more: Partial<StudioState>, names: string]>([
  ['on air', { isVero: true }, 'Eva'],
  ['in a recording', { isRecordingLocal: true }, 'Eva'],
  ['in a closed session, with Vero muted', { isVero: true, ...closed }, ''],
  ['while another scene is prepared', { isVero: true, activeScene: 'chamber' }, ''],
])('a guest is let in %s, and TAKE is offered for “%s”', (_when, more, names) => {
  const state = { ...createDefaultStudioState(null), activeScene: 'break', isVero: false };
  const picture = { id: 'picture', name: 'Back at eight', url: 'data:,', ...place };
  const imageLayers = [picture as StudioState['imageLayers'][number]];
  const onAir = { sceneId: 'break', composition: { ...cloneComposition(state), imageLayers } };
  const eva = { id: 'eva', relayId: 'eva', name: 'Eva', ...place } as RemoteSource;
  expect(namesNotOnVero({ ...state, imageLayers, remoteSources: [eva], ...more }, onAir, 'guests')).toBe(names);
});
