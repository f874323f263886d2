/*
 * Checks from one table that the look in effect and the list of choices agree about the same
 * stage. Each row describes who is there and goes through both `lookOf` and `listLooks`, which
 * must explain, disable and end the spotlight consistently.
 */
import { expect, test } from 'vitest';
import { listLooks, lookOf } from './looks';

/**
 * `everyone` defaults to `people`. A larger number means that some are left out by a spotlight.
 */
type Case = {
  present: string;
  people: number;
  everyone?: number;
  isScreenShared?: boolean;
  screenFirst?: boolean;
  shown: string;
  /** The hint of each choice: gallery, speaker, side by side, then the three ways to show a screen. */
  says: string[];
};
const TWO = 'Needs two people';
const SOMEBODY = 'Needs somebody on stage';
const NO_SCREEN = 'Applies when a screen is shared';
const BACK = 'Removes the spotlight';
const ASIDE = 'Puts the shared screen aside';
const without = [NO_SCREEN, NO_SCREEN, NO_SCREEN];

test.each<Case>([
  { present: 'the host alone', people: 1, shown: 'speaker', says: [TWO, '', TWO, ...without] },
  { present: 'two', people: 2, shown: 'gallery', says: ['', '', '', ...without] },
  {
    present: 'one of three in the spotlight',
    people: 1,
    everyone: 3,
    shown: 'speaker',
    says: [BACK, '', BACK, ...without],
  },
  {
    present: 'two with a screen',
    people: 2,
    isScreenShared: true,
    shown: 'screen-you',
    says: [ASIDE, ASIDE, ASIDE, '', '', ''],
  },
  {
    present: 'a screen and nobody',
    people: 0,
    isScreenShared: true,
    shown: 'screen-only',
    says: [TWO, ASIDE, TWO, '', SOMEBODY, SOMEBODY],
  },
  {
    present: 'two, the screen put aside',
    people: 2,
    isScreenShared: true,
    screenFirst: false,
    shown: 'gallery',
    says: ['', '', '', '', '', ''],
  },
])('$present: $shown', ({ people, everyone = people, isScreenShared = false, shown, says, ...chosen }) => {
  // The row's own fields come last, so `screenFirst: false` replaces the default.
  const asked = { layout: 'gallery', shareView: 'screen-you', screenFirst: true, ...chosen } as const;
  const present = { peopleCount: people, everyoneCount: everyone, isScreenShared };
  const looks = listLooks(asked, present, everyone > people);
  expect(lookOf(asked, present)).toBe(shown);
  // Compares only the start of a hint, so its explanation after the dash may change. Where no hint
  // is expected, the whole text must be empty.
  expect(looks.map(({ hint }, index) => (says[index] && hint.startsWith(says[index]) ? says[index] : hint))).toEqual(
    says,
  );
  // These reasons disable a choice. The other two announce a side effect and leave it available.
  const cannot = [TWO, SOMEBODY, NO_SCREEN];
  expect(looks.map(({ isDisabled }) => isDisabled)).toEqual(says.map((reason) => cannot.includes(reason)));
  expect(looks.map(({ endsSpotlight }) => endsSpotlight)).toEqual(says.map((reason) => reason === BACK));
});
