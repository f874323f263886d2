import { fieldsOf, textOf } from '../../../../bridge/reading';
import { createStore, patch } from '../../../store';
import { finiteOr } from '../../composition';
import { textsOf } from '../../runtime';

/** "host" for the operator, else the id of the guest's relay. */
export type PersonId = string;
export const HOST: PersonId = 'host';

/** The operator's choices for the stage, until they leave the webinar. */
export type StageChoices = {
  /** Has the large tile, even if others talk. */
  mainSpeakerId: PersonId | null;
  /** If there are any, only these people are seen, in this order. */
  spotlight: readonly PersonId[];
  /** Shows all open cameras, sixteen on a page, instead of the layout. */
  gallery: { isOn: boolean; page: number };
  /** The camera in the host's tile, also while it is turned off. */
  cameraId: string | null;
  /** Who is talking now, as `talking/` reports it. */
  talkingId: PersonId | null;
  /** Everybody who has talked, the latest first. The stage goes by this list, so a pause does not change it. */
  talkers: readonly PersonId[];
};

const NOTHING_CHOSEN: StageChoices = {
  mainSpeakerId: null,
  spotlight: [],
  gallery: { isOn: false, page: 0 },
  cameraId: null,
  talkingId: null,
  talkers: [],
};

/** Restores the choices that the previous page has saved. */
export const restoreChoices = (saved: Readonly<Record<string, unknown>>): StageChoices => {
  const { isOn, page } = fieldsOf(saved.gallery);
  return {
    ...NOTHING_CHOSEN,
    mainSpeakerId: textOf(saved.mainSpeakerId) || null,
    spotlight: textsOf(saved.spotlight),
    gallery: { isOn: isOn === true, page: finiteOr(page, 0) },
    cameraId: textOf(saved.cameraId) || null,
    talkers: textsOf(saved.talkers),
  };
};

export const createStageChoices = (initial = NOTHING_CHOSEN) => {
  const store = createStore<StageChoices>(initial);
  const setGallery = (gallery: StageChoices['gallery']) => {
    const { isOn, page } = store.getState().gallery;
    if (isOn !== gallery.isOn || page !== gallery.page) patch(store, { gallery });
  };
  return {
    store,
    /** Removes people from the spotlight who have left. */
    keepInSpotlight: (isThere: (id: PersonId) => boolean) => {
      const { spotlight } = store.getState();
      if (!spotlight.every(isThere)) patch(store, { spotlight: spotlight.filter(isThere) });
    },
    noteCamera: (cameraId: string) => patch(store, { cameraId }),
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
      setTalking: (talkingId: PersonId | null) => {
        const { talkers } = store.getState();
        const isNew = talkingId !== null && talkers[0] !== talkingId;
        patch(store, {
          talkingId,
          ...(isNew && { talkers: [talkingId, ...talkers.filter((id) => id !== talkingId)] }),
        });
      },
    },
  };
};
