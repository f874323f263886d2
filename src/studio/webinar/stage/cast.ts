import type { StageItem, StageMode } from '../../composition';
import type { WebinarSettings } from '../settings';
import type { PersonId, StageChoices } from './choices';

/** Somebody who could be on the stage, with their layers. */
export type StagePerson = {
  id: PersonId;
  name: string;
  isHost: boolean;
  isCameraOn: boolean;
  /** They belong to the audience, and are seen only in the spotlight. */
  isAttendee: boolean;
  items: readonly StageItem[];
};
/** `ownerId` is the guest who shares it; the operator's own screens have none. */
export type SharedScreen = StageItem & { ownerId?: PersonId };

export type Wishes = Pick<WebinarSettings, 'layout' | 'shareView' | 'screenFirst' | 'stage'> & StageChoices;

/** Describes the stage for the controls around it. */
export type OnStage = {
  /** How many people are seen now, and how many would be without the spotlight. */
  peopleCount: number;
  everyoneCount: number;
  /** Also true while the shared screen is off the stage. */
  isScreenShared: boolean;
  /** The person in the large tile, if there is one. */
  bigPersonId: PersonId | null;
  /** Their name, if they are a guest. */
  mainSpeakerName: string;
  /** The number of open cameras, and the pages of the view that shows all of them. */
  openCameras: number;
  galleryPages: number;
  galleryPage: number;
};

type Cast = { mode: StageMode; items: readonly StageItem[]; onStage: OnStage };

export const PAGE_SIZE = 16;
const MOST_PEOPLE = 25;

const rank = ({ isHost, isCameraOn }: StagePerson): number => (isHost ? 0 : 1) + (isCameraOn ? 0 : 10);
/** The order does not depend on who talks, so that people keep their places. */
export const inOrder = (people: readonly StagePerson[]): StagePerson[] =>
  people.toSorted((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name) || a.id.localeCompare(b.id));

const itemsOf = (people: readonly StagePerson[]): StageItem[] => people.flatMap(({ items }) => items);

/** The main speaker whom the operator has chosen, then the others by how recently they talked. */
const leadersOf = (people: readonly StagePerson[], { mainSpeakerId, talkers, stage }: Wishes): StagePerson[] => {
  const ids = new Set([mainSpeakerId, ...(stage.autoFollowSpeaker ? talkers : [])]);
  return [...ids].flatMap((id) => people.find((person) => person.id === id) ?? []);
};

type Scene = { mode: StageMode; people: readonly StagePerson[]; big?: StagePerson };

const withoutScreen = (people: readonly StagePerson[], wishes: Wishes): Scene => {
  const { layout, stage } = wishes;
  const [only] = people;
  if (people.length < 2) return { mode: 'speaker', people, big: only };
  if (layout === 'gallery') return { mode: layout, people };
  const leaders = leadersOf(people, wishes);
  if (layout === 'side-by-side') {
    const pair = [...new Set([...leaders, ...people])].slice(0, 2);
    const isLarge = (person: StagePerson) => pair.includes(person);
    return { mode: layout, people: [...people.filter(isLarge), ...people.filter((person) => !isLarge(person))] };
  }
  // Before anybody has talked, show the first person large, so that the layout does not change with the first word.
  const big = leaders[0] ?? (stage.autoFollowSpeaker ? only : undefined);
  return big
    ? { mode: layout, people: [big, ...people.filter((person) => person !== big)], big }
    : { mode: 'gallery', people };
};

/** Chooses the people and screens that the stage shows, the largest first. */
export const castStage = (present: readonly StagePerson[], screens: readonly SharedScreen[], wishes: Wishes): Cast => {
  const { stage, shareView, screenFirst, gallery } = wishes;
  const people = inOrder(present);
  const onStage = people.filter(({ isAttendee }) => !isAttendee);
  const open = onStage.filter(({ isCameraOn }) => isCameraOn);
  const galleryPages = Math.max(1, Math.ceil(open.length / PAGE_SIZE));
  const galleryPage = Math.min(gallery.page, galleryPages - 1);

  const everyone = (stage.camerasOnly ? open : onStage).slice(0, MOST_PEOPLE);
  const isSpotlit = ({ isCameraOn, isAttendee }: StagePerson) => isCameraOn || isAttendee;
  const spotlit = wishes.spotlight.flatMap((id) => people.find((one) => one.id === id && isSpotlit(one)) ?? []);
  const seen = spotlit.length > 0 ? spotlit : everyone;

  const cast = (mode: StageMode, items: readonly StageItem[], big?: StagePerson): Cast => ({
    mode,
    items,
    onStage: {
      peopleCount: seen.length,
      everyoneCount: everyone.length,
      isScreenShared: screens.length > 0,
      bigPersonId: big?.id ?? null,
      mainSpeakerName: big && !big.isHost ? big.name : '',
      openCameras: open.length,
      galleryPages,
      galleryPage,
    },
  });

  if (gallery.isOn) return cast('gallery', itemsOf(open.slice(galleryPage * PAGE_SIZE, (galleryPage + 1) * PAGE_SIZE)));
  const [main] = screenFirst ? screens : [];
  if (!main) {
    const scene = withoutScreen(seen, wishes);
    return cast(scene.mode, itemsOf(scene.people), scene.big);
  }
  if (shareView === 'screen-only') return cast('screen-corner', screens);
  if (shareView === 'screen-under') return cast('screen-pip', [...screens, ...itemsOf(seen)]);
  const isSharing = ({ id, isCameraOn, isHost }: StagePerson) =>
    isCameraOn && (main.ownerId ? id === main.ownerId : isHost);
  return cast('screen-corner', [...screens, ...itemsOf(spotlit.length > 0 ? spotlit : onStage.filter(isSharing))]);
};
