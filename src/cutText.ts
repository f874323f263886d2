const characters = new Intl.Segmenter();

/** Cuts a text to at most `longest` UTF-16 units, but never inside a character. One emoji can have a dozen units. */
export const cutText = (text: string, longest: number): string =>
  text.length <= longest ? text : text.slice(0, characters.segment(text).containing(longest)?.index);
