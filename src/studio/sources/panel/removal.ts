/*
 * Turns the rows chosen for deletion into a question and then carries the deletion out. removalOf
 * marks which removals end a guest or an encoder input, removalQuestion puts those marks into
 * words, and removeSources runs the removals and reports failures as a notice.
 */
import type { StudioNotice } from '../../runtime';

/** Deleting the last layer of a guest removes the guest, and that of an encoder removes its input. */
export type LastLayer = 'guest' | 'input';
export type Removable = { name: string; remove: () => unknown; ends?: LastLayer };

type Row = Removable & { owner?: { relayId: string; ends: LastLayer } };

/** The question about these rows must also say which guests and encoders lose their last layer. */
export const removalOf = (chosen: readonly Row[], rows: readonly Row[]): Removable[] =>
  chosen.map((row) => {
    const { name, remove, owner } = row;
    const isOfOwner = (other: Row) => owner !== undefined && other.owner?.relayId === owner.relayId;
    // Rows are compared by identity, so chosen must hold the same objects as rows. Only the last
    // chosen row of an owner gets the mark, which names the owner once: with both layers of one
    // guest chosen, the second carries ends; with one of the two, neither does.
    const isEnd = rows.filter(isOfOwner).every((other) => chosen.includes(other)) && chosen.findLast(isOfOwner) === row;
    return { name, remove, ...(isEnd && owner && { ends: owner.ends }) };
  });

export const WHAT_ENDS = {
  guest: 'This removes them from the show. Their link will not let them back in.',
  input: 'Its server and stream key will stop working.',
};
const WHAT_ENDS_FOR = {
  guest: (names: string) => `This removes ${names} from the show. Their link will not let them back in.`,
  input: (names: string) => `The server and stream key of ${names} will stop working.`,
};

export const removalQuestion = (sources: readonly Removable[]): { title: string; text: string } => {
  const count = sources.length;
  const [first] = sources;
  if (count === 1)
    return {
      title: 'Delete source?',
      text: [`Are you sure you want to delete ${first?.name || 'this source'}?`, first?.ends && WHAT_ENDS[first.ends]]
        .filter(Boolean)
        .join(' '),
    };
  const endings = (['guest', 'input'] as const).map((kind) => {
    const names = sources.filter(({ ends }) => ends === kind).map(({ name }) => name);
    return names.length > 0 && WHAT_ENDS_FOR[kind](names.join(', '));
  });
  return {
    title: `Delete ${count} sources?`,
    text: [`Are you sure you want to delete these ${count} sources?`, ...endings].filter(Boolean).join(' '),
  };
};

/**
 * Anything thrown that is not an Error, or an Error with an empty message, falls back to the usual
 * text.
 */
export const failureNotice = (title: string, failure: unknown, usual: string): StudioNotice => ({
  title,
  text: (failure instanceof Error && failure.message) || usual,
  acceptText: 'Close',
});

/** Deletes the sources one after the other, even if some fail. Returns a notice about those that failed. */
export const removeSources = async (sources: readonly Removable[]): Promise<StudioNotice | undefined> => {
  const failed: string[] = [];
  // The removals must not run in parallel: a guest's remove looks at the layers left at that
  // moment, and two at once could each still see the other, so neither would remove the guest.
  for (const { name, remove } of sources) {
    try {
      await remove();
    } catch (failure) {
      if (sources.length === 1)
        return failureNotice('Unable to delete source', failure, 'The source could not be deleted.');
      failed.push(name);
    }
  }
  if (failed.length === 0) return undefined;
  const title = failed.length === 1 ? 'Unable to delete source' : 'Unable to delete some sources';
  return { title, text: `Could not delete ${failed.join(', ')}.`, acceptText: 'Close' };
};
