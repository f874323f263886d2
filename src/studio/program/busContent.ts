/*
 * Describes what the program and preview pipelines draw, and tells them when to ask again. content
 * reads the stores afresh at each call, and onContentChange subscribes to what content depends on
 * and returns one function that ends all those subscriptions. The program draws the composition
 * last taken; the preview draws the current edit. Both share the surroundings, such as guests,
 * chat and orientation.
 */
import { type Store, watch, watchFields } from '../../store';
import { scenesSoon } from '../capture';
import { COMPOSITION_FIELDS, type Composition, type ImageLayer, isBuiltInShown, isNotHidden } from '../composition';
import { type ChatLine, chatLines, continuousBackground } from '../drawing';
import { guestLooksOf } from '../remote';
import { isBroadcasting, type StudioState, wasLostForGood } from '../runtime';
import { type CanvasPreviews, withPreviews } from '../scenes';
import type { BusContent, PipelineGiven } from './picture/pipeline';
import type { OnAir } from './takeModel';

type Given = { store: Store<StudioState>; previews: CanvasPreviews['store']; onAir: Store<OnAir> };
type Content = Pick<PipelineGiven, 'content' | 'onContentChange'>;

/**
 * chatData is not in this list: watchChat follows it, so a message without a visible chat box
 * causes no redraw.
 */
const FIELDS = [
  ...COMPOSITION_FIELDS,
  'quality',
  'relays',
  'absentGuests',
  'remoteTileMode',
  'studioScreenMode',
  'veroSync',
  'contributorSession',
  'scenes',
] as const;

const NOTHING_SAID: StudioState['chatData'] = [];

/**
 * The messages in the picture. They leave it with their show: what comes next may be a recording, or a projector with
 * another audience. The Chat panel keeps them.
 */
export const chatInPicture = (state: StudioState): readonly ChatLine[] =>
  chatLines(isBroadcasting(state) || wasLostForGood(state) ? state.chatData : NOTHING_SAID);

/**
 * The parts that do not wait for a take: they come from the current state on both buses.
 */
const surroundings = (state: StudioState) => ({
  orientation: state.quality.orientation,
  chat: chatInPicture(state),
  guests: guestLooksOf([...state.absentGuests, ...state.relays], state.remoteTileMode),
  hasTileFrames: state.remoteTileMode.nameOnly,
});

/**
 * A list of one or none, so that flatMap drops hidden images and those without an address.
 */
const addressIfSeen = (image: ImageLayer): string[] => (image.url && isNotHidden(image) ? [image.url] : []);

const hasChatBox = (canvas: Composition): boolean => isBuiltInShown(canvas, 'chatBox');

/** A message changes the picture only where the chat box shows it. */
const watchChat = (store: Given['store'], isShown: (state: StudioState) => boolean, changed: () => void) =>
  watch(store, (state) => (isShown(state) ? chatInPicture(state) : undefined), changed);

/**
 * A background is passed on only if something is on its way out and the transition takes time.
 * With several outgoing pictures, the last in the list is compared with the new one. With a
 * duration of 0 it stays undefined.
 */
const takeOf = ({ composition, outgoing, transition: { number, durationMs } }: OnAir): BusContent['take'] => {
  const left = outgoing.at(-1);
  const background = left && durationMs > 0 ? continuousBackground(left, composition) : undefined;
  return { number, durationMs, background: background && 'box' in background ? background.box : undefined };
};

const stopAll =
  (...stops: (() => void)[]) =>
  () => {
    for (const stop of stops) stop();
  };

/** On two screens, Preview is kept ready. On one there is no Preview, and a drag is on air while it happens. */
export const programContent = ({ store, previews, onAir }: Given): Content => {
  // Read at each call, so a change of screen mode takes effect without subscribing again.
  const isSingle = () => store.getState().studioScreenMode === 'single';
  return {
    // On one screen, unfinished drags are laid over the taken composition. On two, that
    // composition stays untouched and the current edit goes along as standby.
    content: () => {
      const state = store.getState();
      const taken = onAir.getState();
      const { composition } = taken;
      return {
        ...surroundings(state),
        take: takeOf(taken),
        soon: scenesSoon(state, taken).flatMap(({ imageLayers }) => imageLayers.flatMap(addressIfSeen)),
        ...(isSingle()
          ? { composition: withPreviews(composition, previews.getState()) }
          : { composition, standby: state }),
      };
    },
    // The chat box counts if it is in the edit or on air, since the two can differ until the next
    // take. Drags are reported only on one screen, where they show in this picture.
    onContentChange: (changed) =>
      stopAll(
        watchFields(store, FIELDS, changed),
        watchChat(store, (state) => hasChatBox(state) || hasChatBox(onAir.getState().composition), changed),
        onAir.subscribe(changed),
        previews.subscribe(() => isSingle() && changed()),
      ),
  };
};

/** The current edit. It never fades. */
export const previewContent = ({ store, previews }: Omit<Given, 'onAir'>): Content => ({
  // The take number and duration stay 0, so the pipeline never sees a new transition here.
  content: () => ({
    ...surroundings(store.getState()),
    take: { number: 0, durationMs: 0 },
    composition: withPreviews(store.getState(), previews.getState()),
  }),
  // Here drags count in either screen mode, because the preview always includes them.
  onContentChange: (changed) =>
    stopAll(watchFields(store, FIELDS, changed), watchChat(store, hasChatBox, changed), previews.subscribe(changed)),
});
