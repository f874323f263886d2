/*
 * Reads a public profile from given fields: an address may stay empty, but one that is filled in
 * must be a plain web address, and is returned in its normalized form.
 */
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';

/** The profile that others see when this account speaks in a webinar. */
export type PublicProfile = { bio: string; linkedinUrl: string; websiteUrl: string };

const LONGEST_BIO = 160;
const LONGEST_ADDRESS = 300;

/** People often leave out `https://`. */
const readAddress = (given: unknown, refusal: string, isAllowed: (host: string) => boolean = () => true): string => {
  const text = asText(given);
  if (!text) return '';
  // Text with a scheme of its own is parsed unchanged, so that "mailto:" fails the protocol test
  // instead of becoming part of a web address.
  const address = URL.parse(/^[a-z][a-z0-9+.-]*:/i.test(text) ? text : `https://${text}`);
  const isWeb =
    address &&
    text.length <= LONGEST_ADDRESS &&
    /^https?:$/.test(address.protocol) &&
    !address.username &&
    !address.password;
  if (!isWeb || !address.hostname.includes('.') || !isAllowed(address.hostname)) throw new Refusal(400, refusal);
  return address.href;
};

export const readPublicProfile = (given: Fields): PublicProfile => {
  const bio = asText(given.bio);
  // Spreading counts code points, so a simple emoji is one character, not two.
  if ([...bio].length > LONGEST_BIO) throw new Refusal(400, `A short bio has at most ${LONGEST_BIO} characters.`);
  return {
    bio,
    linkedinUrl: readAddress(given.linkedinUrl, 'This is not a LinkedIn address.', (host) =>
      /(^|\.)linkedin\.com$/.test(host),
    ),
    websiteUrl: readAddress(given.websiteUrl, 'This is not the address of a website.'),
  };
};
