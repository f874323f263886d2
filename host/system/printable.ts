/**
 * Removes control characters from names that strangers have chosen. With one of them, the desktop would show no
 * notification.
 */
export const printable = (text: string): string => text.replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069]+/gu, ' ').trim();
