/*
 * Checks by example which picture addresses the two functions accept, each row pairing an address
 * with the expected answer.
 */
import { expect, test } from 'vitest';
import { isPictureOfTheWeb, isPlatformPicture } from './strangersPictures';

// Plain http, IP addresses, single-word hosts and local names are refused. A host written as one
// whole number is an IPv4 address too, and capitals or a trailing dot change nothing.
test.each([
  ['https://pictures.example.com/a.png?size=64', true],
  ['http://pictures.example.com/a.png', false],
  ['https://192.168.1.1/restart', false],
  ['https://2130706433/a.png', false],
  ['https://[::1]:8443/a.png', false],
  ['https://router/a.png', false],
  ['https://Printer.LOCAL/a.png', false],
  ['https://studio.localhost/a.png', false],
  ['https://localhost./a.png', false],
  ['', false],
])('a picture at "%s" is loaded: %s', (address, expected) => {
  expect(isPictureOfTheWeb(address)).toBe(expected);
});

// The platform's domain must be the end of the host itself, after a dot: neither a path that
// contains it nor a longer name with the same ending counts.
test.each([
  ['https://static-cdn.jtvnw.net/emoticons/v2/25/default/dark/1.0', true],
  ['https://yt3.ggpht.com/a.png', true],
  ['https://evil.example/ggpht.com/a.png', false],
  ['https://notggpht.com/a.png', false],
  ['http://yt3.ggpht.com/a.png', false],
])('an emote at "%s" is a platform’s own: %s', (address, expected) => {
  expect(isPlatformPicture(address)).toBe(expected);
});
