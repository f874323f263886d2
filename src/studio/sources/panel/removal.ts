import type { StudioNotice } from '../../runtime';

export type Removable = { name: string; remove: () => unknown; alsoEnds?: string };

export const removalQuestion = (sources: readonly Removable[]): { title: string; text: string } => {
  const count = sources.length;
  if (count === 1)
    return {
      title: 'Delete source?',
      text: [`Are you sure you want to delete ${sources[0]?.name || 'this source'}?`, sources[0]?.alsoEnds]
        .filter(Boolean)
        .join(' '),
    };
  const leaving = sources.filter(({ alsoEnds }) => alsoEnds).map(({ name }) => name);
  return {
    title: `Delete ${count} sources?`,
    text: [
      `Are you sure you want to delete these ${count} sources? All ${count} will be removed.`,
      leaving.length > 0 && `${leaving.join(', ')} will leave the production, and cannot return by that link.`,
    ]
      .filter(Boolean)
      .join(' '),
  };
};

export const failureNotice = (title: string, failure: unknown, usual: string): StudioNotice => ({
  title,
  text: (failure instanceof Error && failure.message) || usual,
  acceptText: 'Close',
});

/** One after another, and one that fails does not keep the others. Gives what the operator has to be told. */
export const removeSources = async (sources: readonly Removable[]): Promise<StudioNotice | undefined> => {
  const failed: string[] = [];
  for (const { name, remove } of sources) {
    try {
      await remove();
    } catch (failure) {
      if (sources.length === 1)
        return failureNotice('Unable to remove source', failure, 'The source could not be removed.');
      failed.push(name);
    }
  }
  if (failed.length === 0) return undefined;
  const title = failed.length === 1 ? 'Unable to remove source' : 'Unable to remove some sources';
  return { title, text: `Could not remove ${failed.join(', ')}.`, acceptText: 'Close' };
};
