/*
 * Adds files one after another and collects failures by reason instead of stopping at the first.
 * One success is enough for an `ok` result, which then carries the failures in `refused`.
 */
import type { Result } from '../../bridge/declaration';
import type { AddedImages, ChosenImage } from '../../bridge/media/images';

type Given<File> = {
  add: (file: File) => Promise<ChosenImage>;
  nameOf: (file: File) => string;
  reasonOf: (error: unknown) => string;
};

/** Adds each of the chosen pictures that can be added. It fails if none can. */
export const addImages = async <File>(
  files: readonly File[],
  { add, nameOf, reasonOf }: Given<File>,
): Promise<Result<AddedImages>> => {
  const images: ChosenImage[] = [];
  const namesByReason = new Map<string, string[]>();
  for (const file of files) {
    try {
      images.push(await add(file));
    } catch (error) {
      const reason = reasonOf(error);
      // A `Map` keeps insertion order, so reasons appear in the order in which they first
      // occurred.
      namesByReason.set(reason, [...(namesByReason.get(reason) ?? []), nameOf(file)]);
    }
  }
  // Two missing files among three give one line, "a.png, b.png: reason". A single file needs no
  // name.
  const refused = [...namesByReason].map(([reason, names]) =>
    files.length > 1 ? `${names.join(', ')}: ${reason}` : reason,
  );
  // An empty `files` also ends as a failure, with an empty message.
  return images.length > 0 ? { ok: true, images, refused } : { ok: false, message: refused.join('\n') };
};
