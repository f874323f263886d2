import { createStore, patch, type Store, watch, watchFields } from '../../../store';
import { ownCameraOf, type StagePlan } from '../../composition';
import { isWebinarOpen } from '../../guests';
import { createRestingHand } from '../../program';
import { isSpeaker, PLAIN_TILES, withFields } from '../../remote';
import { isAtWork, type StudioState } from '../../runtime';
import { type Canvas, isAnotherScene, withHostCamera } from '../../scenes';
import type { Sound } from '../../sound';
import type { ShareView, StageLayout, WebinarSettingsStore } from '../settings';
import { arrangeStage } from './arrange';
import type { OnStage, Wishes } from './cast';
import { createStageChoices, HOST, type PersonId, restoreChoices } from './choices';
import { isLayout } from './options';
import { type Present, presentOn, type Sources } from './present';
import { createReturning } from './returning';
import { withCameraOf, withFirstCameraOf, withPlacesOf } from './steps';

const CANVAS = ['cameraSources', 'remoteSources', 'screenShares', 'layerOrder'] as const;
const FIELDS = [
  ...CANVAS,
  'system',
  'activeScene',
  'orientation',
  'relays',
  'absentGuests',
  'isGuestListRead',
] as const;

const EMPTY_STAGE: OnStage = {
  peopleCount: 0,
  everyoneCount: 0,
  isScreenShared: false,
  bigPersonId: null,
  mainSpeakerName: '',
  openCameras: 0,
  galleryPages: 1,
  galleryPage: 0,
};

/** Marks attendees who are in the spotlight, which brings them onto the canvas. */
const withSpotlight = (state: StudioState, spotlight: readonly PersonId[]): StudioState => {
  let hasNews = false;
  const relays = state.relays.map((relay) => {
    const isInSpotlight = !isSpeaker(relay) && spotlight.includes(relay.id);
    if ((relay.isInSpotlight ?? false) === isInSpotlight) return relay;
    hasNews = true;
    return withFields(relay, { isInSpotlight });
  });
  return hasNews ? { ...state, relays } : state;
};

const withTileMode = (state: StudioState, showNames: boolean): StudioState => {
  const { remoteTileMode } = state;
  const isSame = remoteTileMode.nameOnly && remoteTileMode.showNames === showNames;
  return isSame ? state : { ...state, remoteTileMode: { nameOnly: true, showNames } };
};

const bringsFirstScreen = ({ screens }: Present, plan: StagePlan | null): boolean =>
  screens.length > 0 && !screens.some(({ id }) => plan?.screens.includes(id));

/** Whoever the stage has not seen in this scene before. */
const newcomersIn = (before: StagePlan | null, after: StagePlan | null): string[] => {
  const known = before ? [...before.people, ...before.screens] : [];
  return after?.items.flatMap(({ id }) => (known.includes(id) ? [] : id)) ?? [];
};

/** A broadcast or a recording may go on without the webinar. */
const isWatched = (state: StudioState): boolean => isWebinarOpen(state) || isAtWork(state);

export type StageNeeds = {
  canvas: Pick<Canvas, 'transforms' | 'changeHistory'> & { actions: Pick<Canvas['actions'], 'toggleCamera'> };
  captured: Sources['captured'];
  /** Hides the films that cover a layer with their last frame. */
  clearWay: (layerId: string) => void;
  isRoomClosed: Sound['isRoomClosed'];
  page: EventTarget;
};
type Given = StageNeeds & { store: Store<StudioState>; settings: WebinarSettingsStore };

/** Arranges the canvas of a webinar. People who join get their place before anybody sees them. */
export const createStage = ({ store, settings, canvas, captured, clearWay, isRoomClosed, page }: Given) => {
  const { system, stagePlan } = store.getState();
  const kept = system === 'varbinar' ? stagePlan?.wishes : undefined;
  const choices = createStageChoices(kept && restoreChoices(kept));
  if (kept?.screenFirst === false) settings.putScreensAside();
  const onStage = createStore<OnStage>(EMPTY_STAGE);
  const { transforms } = canvas;
  const hand = createRestingHand({
    previews: { store: transforms.running, isInteracting: transforms.isTransforming },
    page,
  });

  /** The scene that was last arranged. */
  let knownScene = store.getState().activeScene;
  /** What was put aside in the last webinar is still aside. Before a webinar, the operator prepares the next one. */
  let hasWebinarEnded = false;

  const returning = createReturning(() => follow());
  const sources: Sources = { captured, keepsTile: returning.keepsTile };

  const clear = () => {
    choices.forget();
    patch(onStage, EMPTY_STAGE);
    store.update((state) => {
      const left = withSpotlight(state, []);
      return left.remoteTileMode === PLAIN_TILES ? left : { ...left, remoteTileMode: PLAIN_TILES };
    });
  };
  const leaveGallery = () => {
    if (choices.store.getState().gallery.isOn) choices.actions.toggleGallery();
  };
  /** Brings shared screens to the stage, in place of the people alone. */
  const showScreens = () => {
    leaveGallery();
    settings.showScreens();
  };
  /** Adapts the operator's choices when people leave, cameras change or a scene with a screen is opened. */
  const adaptChoices = () => {
    const state = store.getState();
    const { isGuestListRead, relays, absentGuests } = state;
    const isThere = (id: PersonId) => id === HOST || [...relays, ...absentGuests].some((relay) => relay.id === id);
    if (isGuestListRead) choices.keepInSpotlight(isThere);
    const camera = ownCameraOf(state);
    if (camera) choices.noteCamera(camera.id);
    const present = presentOn(state, sources);
    // The screen of a guest belongs to no scene.
    const hasOwnScreen = present.screens.some(({ kind }) => kind === 'screen');
    if (hasOwnScreen && isAnotherScene(state.activeScene, knownScene)) showScreens();
    else if (bringsFirstScreen(present, state.stagePlan)) settings.showScreens();
  };
  /** Reads the state again after each update, because others may have changed the canvas in response. */
  const arrange = () => {
    if (store.getState().system !== 'varbinar') return clear();
    adaptChoices();
    const before = store.getState();
    const wishes: Wishes = { ...settings.store.getState(), ...choices.store.getState() };
    const isOpened = isAnotherScene(before.activeScene, knownScene);
    const arranged = arrangeStage(before, presentOn(before, sources), wishes, isOpened);
    const after = withTileMode(withSpotlight(arranged.state, wishes.spotlight), wishes.stage.showNames);
    if (CANVAS.some((field) => after[field] !== before[field]))
      canvas.changeHistory(withPlacesOf(after, arranged.placed, after.layerOrder !== before.layerOrder));
    patch(onStage, arranged.onStage);
    store.update(() => after);
    knownScene = after.activeScene;
    // A scene opens with its film in front, which is about to begin. In a closed session, the film may hide the room.
    if (!isOpened && !isRoomClosed()) for (const id of newcomersIn(before.stagePlan, after.stagePlan)) clearWay(id);
    if (wishes.gallery.isOn) choices.actions.setGalleryPage(onStage.getState().galleryPage);
  };
  const follow = () => hand.whenResting(arrange);

  const stops = [
    watchFields(store, FIELDS, follow),
    settings.store.subscribe(follow),
    choices.store.subscribe(follow),
    captured.subscribe(follow),
    watch(
      store,
      (state) => ownCameraOf(state)?.id,
      () => store.getState().system === 'varbinar' && canvas.changeHistory(withCameraOf(store.getState())),
    ),
    // In the next room, these choices would hide everybody else, and the slides.
    watch(store, isWebinarOpen, (isOpen) => {
      hasWebinarEnded = !isOpen;
      if (!isOpen) choices.actions.clearSpotlight();
    }),
    watch(store, isWatched, (isOn) => {
      if (isOn || !hasWebinarEnded) return;
      hasWebinarEnded = false;
      showScreens();
    }),
  ];
  follow();

  return {
    choices: choices.store,
    onStage,
    showScreens,
    /**
     * Makes room for the screen of a guest. If another one is off the stage, it stays there, and so does the new one: a
     * screen layout brings back all of them.
     */
    expectScreen: () => {
      if (!onStage.getState().isScreenShared) showScreens();
    },
    /** Call this when the host's first camera has opened. Like switching it off and on later, that is no step of undo. */
    keepFirstCamera: () => {
      if (store.getState().system !== 'varbinar') return;
      store.update((state) => withHostCamera(state, true));
      canvas.changeHistory(withFirstCameraOf(store.getState()));
    },
    actions: {
      ...choices.actions,
      /** Also leaves the view of all cameras, which would hide the new look. */
      showLook: (look: StageLayout | ShareView, endsSpotlight: boolean) => {
        if (endsSpotlight) choices.actions.clearSpotlight();
        leaveGallery();
        if (!isLayout(look)) settings.setShareView(look);
        else settings.setLayout(look, { putsScreensAside: onStage.getState().isScreenShared });
      },
      /** Turns the host's camera off in all scenes, or the same camera on again. */
      toggleOwnCamera: () => {
        const isOn = !ownCameraOf(store.getState());
        store.update((state) => withHostCamera(state, isOn));
        const { cameraSources } = store.getState();
        if (!isOn || ownCameraOf({ cameraSources })) return;
        // It was off in this scene already.
        const { cameraId } = choices.store.getState();
        const last = cameraSources.find(({ id }) => id === cameraId) ?? cameraSources[0];
        if (last) canvas.actions.toggleCamera(last.id);
      },
    },
    dispose: () => {
      for (const stop of stops) stop();
      returning.dispose();
      hand.dispose();
    },
  };
};
