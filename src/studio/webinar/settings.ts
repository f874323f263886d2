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

/** What holds in a room from its opening on. */
export type EntrySettings = {
  waitingRoom: boolean;
  joinMuted: boolean;
  attendeesCanUnmute: boolean;
  audienceSeesVero: boolean;
};

/** How people stand on the stage while no screen takes it. */
export type StageLayout = 'speaker' | 'gallery' | 'side-by-side';
/** Who is seen with a shared screen: nobody, whoever shares it, or everybody beneath it. */
export type ShareView = 'screen-only' | 'screen-you' | 'screen-under';
export type StageToggles = {
  /** Whoever talks gets the big tile. */
  autoFollowSpeaker: boolean;
  showNames: boolean;
  /** Nobody is seen as a name alone. */
  camerasOnly: boolean;
};

const TABS = ['people', 'destinations', 'chat'] as const;
export type WebinarTab = (typeof TABS)[number];

export type WebinarSettings = {
  introSeen: boolean;
  rightTab: WebinarTab;
  entry: EntrySettings;
  layout: StageLayout;
  shareView: ShareView;
  /** A shared screen takes the stage, and the share view holds in place of the layout. */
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

/** "presentation" was a layout once, and "side-by-side" a way to show a screen. */
const restoreShareView = ({ layout, shareView }: Record<string, unknown>): ShareView => {
  const isBelow = layout === 'presentation' || shareView === 'side-by-side';
  return isBelow ? 'screen-under' : oneOf(['screen-only', 'screen-under'], shareView, 'screen-you');
};

/** Some are only kept where somebody has chosen them: their usual value was another one once. */
const restore = (saved: Record<string, unknown>): WebinarSettings => {
  const entry = { ...ENTRY, ...membersLike(ENTRY, saved.entry) };
  const stage = { ...STAGE, ...membersLike(STAGE, saved.stage) };
  return {
    introSeen: saved.introSeen === true,
    rightTab: oneOf(TABS, saved.rightTab, 'people'),
    entry: {
      ...entry,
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

/** How the operator likes their webinars. Other fields of the stored record stay as they are. */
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
      // Then it holds until the Studio is closed.
    }
  };
  const has = (segmentId: string) => store.getState().agenda.some(({ id }) => id === segmentId);
  const changeAgenda = (agenda: readonly AgendaSegment[]) => change({ agenda });

  return {
    store,
    noteIntro: () => change({ introSeen: true }),
    setRightTab: (rightTab: WebinarTab) => change({ rightTab }),
    setEntry: (name: keyof EntrySettings, isOn: boolean) =>
      change(
        { entry: { ...store.getState().entry, [name]: isOn } },
        name === 'audienceSeesVero' ? { audienceSeesVeroChosen: true } : {},
      ),

    /** Puts a shared screen aside. */
    setLayout: (layout: StageLayout) => change({ layout, screenFirst: false }),
    setShareView: (shareView: ShareView) => change({ shareView, screenFirst: true }),
    showScreens: () => patch(store, { screenFirst: true }),
    putScreensAside: () => patch(store, { screenFirst: false }),
    toggleStage: (name: keyof StageToggles) => {
      const { stage } = store.getState();
      const more = name === 'camerasOnly' ? { camerasOnlyChosen: true } : {};
      change({ stage: { ...stage, [name]: !stage[name] } }, more);
    },

    /** Answers why a segment was not added; empty when it was. */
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
    /** The running one starts again; null ends it. */
    setCurrentSegment: (id: string | null) => {
      if (id === null) change(NOTHING_RUNS);
      else if (has(id)) change({ agendaCurrentId: id, agendaCurrentSince: agendaNow() });
    },
    /** The segment that ran when the Studio ended goes on. */
    resumeSegment: () => {
      const { agendaCurrentId: id, agendaCurrentSince: since } = saved;
      const isFree = store.getState().agendaCurrentId === null;
      if (isFree && typeof id === 'string' && has(id) && typeof since === 'number')
        change({ agendaCurrentId: id, agendaCurrentSince: since });
    },
  };
};
export type WebinarSettingsStore = ReturnType<typeof createWebinarSettings>;
