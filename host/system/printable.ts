/** Strangers choose their names, and with a control character in one of them the desktop shows no notice at all. */
export const printable = (text: string): string => text.replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069]+/gu, ' ').trim();
