const characters = new Intl.Segmenter();

/** At most so many UTF-16 units, in whole characters as a reader sees them: an emoji can have a dozen units. */
export const cutText = (text: string, longest: number): string =>
  text.length <= longest ? text : text.slice(0, characters.segment(text).containing(longest)?.index);
