/*
 * Runs mergeWorkspaceLayoutStores over a table of cases written in a short form. store expands the
 * short form of each side into a full store, and heldIn reduces the merged store to the same form
 * for comparison. Each result is then merged with itself, which must leave it as it is.
 */
import { expect, test } from 'vitest';
import { normalizeWorkspaceLayout } from './layoutModel';
import { type KnownCopy, mergeWorkspaceLayoutStores } from './mergeStores';
import { normalizeWorkspaceLayoutStore, type WorkspaceLayoutStore } from './workspaceLayoutStore';

/**
 * A case spreads its own fields over this. With no presetIds, a preset missing from the remote
 * copy counts as new here, not as deleted there.
 */
const nothingKnown: KnownCopy = { presetIds: [], deletedPresetIds: [], writtenAt: null };

/** The presets and display profiles of a copy, with the time of their last change: `{ news: 3 }`. */
type Held = { presets?: Record<string, number>; profiles?: Record<string, number> };

const layout = (id: string, updatedAt: number) =>
  normalizeWorkspaceLayout({ schemaVersion: 1, id, name: id, updatedAt });
/**
 * A side that a case leaves out gets no accounts at all, which is how a new computer or a new
 * account looks to the merge. The profiles are given without a display, while the merge keys them
 * by display.fingerprint, so the cases pass only if normalizing derives that from the key.
 */
const store = (held: Held | undefined): WorkspaceLayoutStore =>
  normalizeWorkspaceLayoutStore({
    schemaVersion: 2,
    accounts: held && {
      me: {
        userPresets: Object.entries(held.presets ?? {}).map(([id, time]) => layout(id, time)),
        displayProfiles: Object.fromEntries(
          Object.entries(held.profiles ?? {}).map(([id, updatedAt]) => [
            id,
            { currentLayout: layout(id, updatedAt), updatedAt },
          ]),
        ),
      },
    },
  });
/**
 * Keeps only ids and times, so the cases say nothing about the order of presets or the content of
 * layouts.
 */
const heldIn = ({ accounts }: WorkspaceLayoutStore): Held => ({
  presets: Object.fromEntries((accounts.me?.userPresets ?? []).map(({ id, updatedAt }) => [id, updatedAt])),
  profiles: Object.fromEntries(
    Object.entries(accounts.me?.displayProfiles ?? {}).map(([id, { updatedAt }]) => [id, updatedAt]),
  ),
});

// The times decide between two versions, and known decides about a preset that one side lacks.
// With known ids a and b and only a on the service, b counts as deleted there and is dropped from
// the local presets.
test.each<{ name: string; local?: Held; remote?: Held; known?: object; merged: Held }>([
  {
    name: 'a new computer gets what the service holds',
    remote: { presets: { a: 1 }, profiles: { desk: 1 } },
    merged: { presets: { a: 1 }, profiles: { desk: 1 } },
  },
  {
    name: 'a new account sends what it has',
    local: { presets: { a: 1 } },
    merged: { presets: { a: 1 }, profiles: {} },
  },
  {
    name: 'a preset that could not be sent stays',
    local: { presets: { a: 1, mine: 5 } },
    remote: { presets: { a: 1 } },
    known: { presetIds: ['a'] },
    merged: { presets: { a: 1, mine: 5 }, profiles: {} },
  },
  {
    name: 'a preset of another computer arrives',
    local: { presets: { a: 1 } },
    remote: { presets: { a: 1, theirs: 4 } },
    known: { presetIds: ['a'] },
    merged: { presets: { a: 1, theirs: 4 }, profiles: {} },
  },
  {
    name: 'a preset that another computer has deleted goes',
    local: { presets: { a: 1, b: 2 } },
    remote: { presets: { a: 1 } },
    known: { presetIds: ['a', 'b'] },
    merged: { presets: { a: 1 }, profiles: {} },
  },
  {
    name: 'a deletion that could not be sent holds',
    local: { presets: { a: 1 } },
    remote: { presets: { a: 1, b: 2 } },
    known: { presetIds: ['a', 'b'], deletedPresetIds: ['b'] },
    merged: { presets: { a: 1 }, profiles: {} },
  },
  {
    name: 'of two versions of a preset the newer one stays',
    local: { presets: { a: 1, b: 9 } },
    remote: { presets: { a: 2, b: 3 } },
    merged: { presets: { a: 2, b: 9 }, profiles: {} },
  },
  {
    name: 'each arrangement of displays keeps its newest layout',
    local: { profiles: { desk: 9, road: 1 } },
    remote: { profiles: { desk: 4, road: 2, hall: 3 } },
    merged: { presets: {}, profiles: { desk: 9, road: 2, hall: 3 } },
  },
  {
    name: 'a lost local copy deletes nothing',
    remote: { presets: { a: 1 } },
    known: { presetIds: ['a'], deletedPresetIds: [] },
    merged: { presets: { a: 1 }, profiles: {} },
  },
])('$name', ({ local, remote, known, merged }) => {
  const result = mergeWorkspaceLayoutStores({
    local: store(local),
    remote: store(remote),
    accountScope: 'me',
    known: { ...nothingKnown, ...known },
  });
  // The empty defaults let a case name only what it expects to find.
  expect(heldIn(result)).toEqual({ presets: {}, profiles: {}, ...merged });
  // Merging the result again changes nothing.
  expect(
    mergeWorkspaceLayoutStores({ local: result, remote: result, accountScope: 'me', known: nothingKnown }),
  ).toEqual(result);
});
