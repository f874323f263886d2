import { fieldsOf } from '../../../bridge/reading';
import { createStore, patch, type Store } from '../../store';
import { membersLike } from '../runtime';

/** What holds in a room from its opening on. */
export type EntrySettings = {
  waitingRoom: boolean;
  joinMuted: boolean;
  attendeesCanUnmute: boolean;
  audienceSeesVero: boolean;
};
export type WebinarTab = 'people' | 'chat';

export type WebinarSettings = { introSeen: boolean; rightTab: WebinarTab; entry: EntrySettings };

const KEY = 'varnelo:varbinar:v1:';
const ENTRY: EntrySettings = {
  waitingRoom: true,
  joinMuted: false,
  attendeesCanUnmute: true,
  audienceSeesVero: true,
};

const read = (text: string | null): Record<string, unknown> => {
  try {
    return fieldsOf(JSON.parse(text ?? '{}'));
  } catch {
    return {};
  }
};

/** How the operator likes their webinars. Other fields of the stored record stay as they are. */
export const createWebinarSettings = (storage: Pick<Storage, 'getItem' | 'setItem'>, userId: string) => {
  const key = KEY + userId;
  const saved = read(userId ? storage.getItem(key) : null);
  const entry = { ...ENTRY, ...membersLike(ENTRY, saved.entry) };
  const store: Store<WebinarSettings> = createStore<WebinarSettings>({
    introSeen: saved.introSeen === true,
    rightTab: saved.rightTab === 'chat' ? 'chat' : 'people',
    // These two are only kept where somebody has chosen them.
    entry: {
      ...entry,
      attendeesCanUnmute: true,
      audienceSeesVero: saved.audienceSeesVeroChosen === true ? entry.audienceSeesVero : true,
    },
  });

  const change = (fields: Partial<WebinarSettings>, more: Record<string, unknown> = {}) => {
    patch(store, fields);
    if (!userId) return;
    try {
      storage.setItem(key, JSON.stringify({ ...read(storage.getItem(key)), ...store.getState(), ...more }));
    } catch {
      // Then it holds until the Studio is closed.
    }
  };
  return {
    store,
    noteIntro: () => change({ introSeen: true }),
    setRightTab: (rightTab: WebinarTab) => change({ rightTab }),
    setEntry: (name: keyof EntrySettings, isOn: boolean) =>
      change(
        { entry: { ...store.getState().entry, [name]: isOn } },
        name === 'audienceSeesVero' ? { audienceSeesVeroChosen: true } : {},
      ),
  };
};
export type WebinarSettingsStore = ReturnType<typeof createWebinarSettings>;
