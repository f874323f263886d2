import { fieldsOf } from '../../../bridge/reading';
import { createStore, patch, type Store } from '../../store';
import { membersLike } from '../runtime';
import {
  type AgendaSegment,
  agendaNow,
  MOST_SEGMENTS,
  NOTHING_RUNS,
  normalizeSegmentMinutes,
  normalizeSegmentTitle,
  type RunningSegment,
  restoreAgenda,
} from './agenda/agenda';

/** The rules with which a room opens. */
export type EntrySettings = {
  waitingRoom: boolean;
  joinMuted: boolean;
  attendeesCanUnmute: boolean;
  audienceSeesVero: boolean;
};

/** How people are arranged on the stage while no screen is shown. */
export type StageLayout = 'speaker' | 'gallery' | 'side-by-side';
/** Who is shown with a shared screen: nobody, the person who shares it, or everybody below it. */
export type ShareView = 'screen-only' | 'screen-you' | 'screen-under';
export type StageToggles = {
  /** The person who talks gets the large tile. */
  autoFollowSpeaker: boolean;
  showNames: boolean;
  /** Leaves out people whose camera is off. */
  camerasOnly: boolean;
};

const TABS = ['people', 'destinations', 'chat'] as const;
export type WebinarTab = (typeof TABS)[number];
/** Whom the list of people shows below the stage. */
export type PeopleTab = 'room' | 'waiting' | 'hands';

export type WebinarSettings = {
  introSeen: boolean;
  rightTab: WebinarTab;
  peopleTab: PeopleTab;
  entry: EntrySettings;
  layout: StageLayout;
  shareView: ShareView;
  /** A shared screen takes the stage, arranged by `shareView` instead of `layout`. */
  screenFirst: boolean;
  stage: StageToggles;
  agenda: readonly AgendaSegment[];
} & RunningSegment;

const KEY = 'varnelo:varbinar:v1:';
const ENTRY: EntrySettings = {
  waitingRoom: true,
  joinMuted: false,
  attendeesCanUnmute: true,
  audienceSeesVero: true,
};
const STAGE: StageToggles = { autoFollowSpeaker: true, showNames: true, camerasOnly: true };

const read = (text: string | null): Record<string, unknown> => {
  try {
    return fieldsOf(JSON.parse(text ?? '{}'));
  } catch {
    return {};
  }
};

const oneOf = <Choice extends string>(choices: readonly Choice[], value: unknown, usual: Choice): Choice =>
  choices.find((choice) => choice === value) ?? usual;

/** Reads older settings, in which "presentation" was a layout and "side-by-side" a way to show a screen. */
const restoreShareView = ({ layout, shareView }: Record<string, unknown>): ShareView => {
  const isBelow = layout === 'presentation' || shareView === 'side-by-side';
  return isBelow ? 'screen-under' : oneOf(['screen-only', 'screen-under'], shareView, 'screen-you');
};

/** Two defaults have changed since. Stored values of these settings count only if the operator chose them. */
const restore = (saved: Record<string, unknown>): WebinarSettings => {
  const entry = { ...ENTRY, ...membersLike(ENTRY, saved.entry) };
  const stage = { ...STAGE, ...membersLike(STAGE, saved.stage) };
  return {
    introSeen: saved.introSeen === true,
    rightTab: oneOf(TABS, saved.rightTab, 'people'),
    peopleTab: 'room',
    entry: {
      ...entry,
      // It was switched off for the people of another day.
      waitingRoom: true,
      attendeesCanUnmute: true,
      audienceSeesVero: saved.audienceSeesVeroChosen === true ? entry.audienceSeesVero : true,
    },
    layout: oneOf(['speaker', 'side-by-side'], saved.layout, 'gallery'),
    shareView: restoreShareView(saved),
    screenFirst: true,
    stage: { ...stage, camerasOnly: saved.camerasOnlyChosen === true ? stage.camerasOnly : true },
    agenda: restoreAgenda(saved.agenda),
    ...NOTHING_RUNS,
  };
};

/** The operator's settings for webinars. Saving keeps unknown fields of the stored record. */
export const createWebinarSettings = (storage: Pick<Storage, 'getItem' | 'setItem'>, userId: string) => {
  const key = KEY + userId;
  const saved = read(userId ? storage.getItem(key) : null);
  const store: Store<WebinarSettings> = createStore(restore(saved));

  const change = (fields: Partial<WebinarSettings>, more: Record<string, unknown> = {}) => {
    patch(store, fields);
    if (!userId) return;
    try {
      storage.setItem(key, JSON.stringify({ ...read(storage.getItem(key)), ...store.getState(), ...more }));
    } catch {
      // Without storage, the settings last until Studio closes.
    }
  };
  const has = (segmentId: string) => store.getState().agenda.some(({ id }) => id === segmentId);
  const changeAgenda = (agenda: readonly AgendaSegment[]) => change({ agenda });

  return {
    store,
    noteIntro: () => change({ introSeen: true }),
    setRightTab: (rightTab: WebinarTab) => change({ rightTab }),
    setPeopleTab: (peopleTab: PeopleTab) => patch(store, { peopleTab }),
    setEntry: (name: keyof EntrySettings, isOn: boolean) =>
      change(
        { entry: { ...store.getState().entry, [name]: isOn } },
        name === 'audienceSeesVero' ? { audienceSeesVeroChosen: true } : {},
      ),

    /** `putsScreensAside`: a shared screen is on the stage, and makes room for the people. */
    setLayout: (layout: StageLayout, { putsScreensAside }: { putsScreensAside: boolean }) =>
      change({ layout, ...(putsScreensAside && { screenFirst: false }) }),
    setShareView: (shareView: ShareView) => change({ shareView, screenFirst: true }),
    showScreens: () => patch(store, { screenFirst: true }),
    putScreensAside: () => patch(store, { screenFirst: false }),
    toggleStage: (name: keyof StageToggles) => {
      const { stage } = store.getState();
      const more = name === 'camerasOnly' ? { camerasOnlyChosen: true } : {};
      change({ stage: { ...stage, [name]: !stage[name] } }, more);
    },

    /** Returns the reason if the segment was not added, else an empty text. */
    addSegment: (title: string, minutes: number): string => {
      const { agenda } = store.getState();
      const name = normalizeSegmentTitle(title);
      if (!name) return 'Give the segment a name.';
      if (agenda.length >= MOST_SEGMENTS) return `An agenda has at most ${MOST_SEGMENTS} segments. Remove one first.`;
      const id = `seg-${crypto.randomUUID()}`;
      changeAgenda([...agenda, { id, title: name, minutes: normalizeSegmentMinutes(minutes) }]);
      return '';
    },
    updateSegment: (id: string, { title, minutes }: { title?: string; minutes?: number }) =>
      changeAgenda(
        store.getState().agenda.map((segment) =>
          segment.id === id
            ? {
                id,
                title: normalizeSegmentTitle(title) || segment.title,
                minutes: minutes === undefined ? segment.minutes : normalizeSegmentMinutes(minutes),
              }
            : segment,
        ),
      ),
    removeSegment: (id: string) => {
      const { agenda, agendaCurrentId } = store.getState();
      change({ agenda: agenda.filter((segment) => segment.id !== id), ...(agendaCurrentId === id && NOTHING_RUNS) });
    },
    /** Starts a segment, also the one that is running already. `null` ends the running one. */
    setCurrentSegment: (id: string | null) => {
      if (id === null) change(NOTHING_RUNS);
      else if (has(id)) change({ agendaCurrentId: id, agendaCurrentSince: agendaNow() });
    },
    /** Resumes the segment that was running when Studio closed. */
    resumeSegment: () => {
      const { agendaCurrentId: id, agendaCurrentSince: since } = saved;
      const isFree = store.getState().agendaCurrentId === null;
      if (isFree && typeof id === 'string' && has(id) && typeof since === 'number')
        change({ agendaCurrentId: id, agendaCurrentSince: since });
    },
  };
};
export type WebinarSettingsStore = ReturnType<typeof createWebinarSettings>;
