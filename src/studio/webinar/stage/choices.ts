import { createStore, patch } from '../../../store';

/** "host" is the operator, everybody else their relay. */
export type PersonId = string;
export const HOST: PersonId = 'host';

/** What the operator wants to see on the stage now. It holds until they leave the webinar. */
export type StageChoices = {
  /** Has the big tile, whoever talks. */
  mainSpeakerId: PersonId | null;
  /** These alone are seen, in this order. */
  spotlight: readonly PersonId[];
  /** All open cameras, sixteen at a time, in place of the layout. */
  gallery: { isOn: boolean; page: number };
  /** Who talked last, also while everybody is silent. */
  talkingId: PersonId | null;
};

const NOTHING_CHOSEN: StageChoices = {
  mainSpeakerId: null,
  spotlight: [],
  gallery: { isOn: false, page: 0 },
  talkingId: null,
};

export const createStageChoices = () => {
  const store = createStore<StageChoices>(NOTHING_CHOSEN);
  const setGallery = (gallery: StageChoices['gallery']) => {
    const { isOn, page } = store.getState().gallery;
    if (isOn !== gallery.isOn || page !== gallery.page) patch(store, { gallery });
  };
  return {
    store,
    /** Whoever has gone is no longer in the spotlight. */
    keepInSpotlight: (isThere: (id: PersonId) => boolean) => {
      const { spotlight } = store.getState();
      if (!spotlight.every(isThere)) patch(store, { spotlight: spotlight.filter(isThere) });
    },
    forget: () => patch(store, NOTHING_CHOSEN),
    actions: {
      toggleMainSpeaker: (id: PersonId) =>
        patch(store, { mainSpeakerId: store.getState().mainSpeakerId === id ? null : id }),
      toggleSpotlight: (id: PersonId) => {
        const { spotlight } = store.getState();
        patch(store, {
          spotlight: spotlight.includes(id) ? spotlight.filter((other) => other !== id) : [...spotlight, id],
        });
      },
      clearSpotlight: () => {
        if (store.getState().spotlight.length > 0) patch(store, { spotlight: [] });
      },
      toggleGallery: () => setGallery({ isOn: !store.getState().gallery.isOn, page: 0 }),
      setGalleryPage: (page: number) =>
        setGallery({ ...store.getState().gallery, page: Math.max(0, Math.floor(page)) }),
      setTalking: (talkingId: PersonId | null) => patch(store, { talkingId }),
    },
  };
};
export type StageChoicesStore = ReturnType<typeof createStageChoices>;
