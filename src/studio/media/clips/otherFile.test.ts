/*
 * Checks how settingsForNewLength moves the out point of a 60-second clip when its file gets
 * another length, while the in point stays at 5.
 */
import { expect, test } from 'vitest';
import { normalizeMediaMetadata, normalizeMediaPlaybackSettings } from '../../composition';
import { settingsForNewLength } from './otherFile';

// An out point of 50 cuts off 10 seconds, so 90 gives 80. One of 20 cuts off 40, and 30 - 40 is
// below zero, which becomes 0, the end of the file.
test.each([
  ['plays to the end, as before', { endSec: 0 }, 90, 0],
  ['loses the same piece at its end', { endSec: 50 }, 90, 80],
  ['plays to its end if it is shorter than that piece', { endSec: 20 }, 30, 0],
  ['keeps its out point while its length is not known', { endSec: 50 }, 0, 50],
])('a film of 60 seconds that is written again %s', (_what, trim, durationSec, endSec) => {
  const film = {
    settings: normalizeMediaPlaybackSettings({ startSec: 5, ...trim }),
    metadata: normalizeMediaMetadata({ durationSec: 60 }),
  };
  expect(settingsForNewLength(film, durationSec)).toMatchObject({ startSec: 5, endSec });
});
