import { expect, test } from 'vitest';
import { defaultTextStyle } from '../../composition';
import { compositionWith } from '../../composition/composition.fixture';
import { waitingForTake } from './NotOnVero';

const layer = (name: string) => ({ id: name, name, x: 0, y: 0, w: 480, h: 270, visible: true });
const camera = { ...layer('Camera 1'), deviceId: 'a' };
const guest = { ...layer('Ana'), relayId: 'ana' };
const title = { ...layer('Title'), content: 'Harbor Nigths', style: defaultTextStyle() };
const vero = compositionWith({ cameraSources: [camera], remoteSources: [guest], textSources: [title] });

test.each([
  ['nothing has changed', {}, {}],
  ['a camera is hidden', { cameraSources: [{ ...camera, visible: false }] }, { removals: ['“Camera 1”'] }],
  ['a camera is deleted', { cameraSources: [] }, { removals: ['“Camera 1”'] }],
  ['a guest is hidden', { remoteSources: [{ ...guest, visible: false }] }, { removals: ['Ana'] }],
  [
    'a typo is corrected',
    { textSources: [{ ...title, content: 'Harbour Nights' }] },
    { removals: ['the old “Title”'] },
  ],
  ['a text is emptied', { textSources: [{ ...title, content: '' }] }, { removals: ['“Title”'] }],
  ['a camera is moved', { cameraSources: [{ ...camera, x: 90 }] }, {}],
  ['another camera replaces it', { cameraSources: [{ ...camera, ...layer('Camera 2') }] }, { sources: ['“Camera 2”'] }],
])('%s on Preview', (_what, edit, { sources = [], removals = [] }: { sources?: string[]; removals?: string[] }) => {
  const canvas = { ...vero, ...edit };
  expect(waitingForTake('sources', canvas, vero)).toEqual(sources);
  expect(waitingForTake('guests', canvas, vero)).toEqual([]);
  expect(waitingForTake('removals', canvas, vero)).toEqual(removals);
});
