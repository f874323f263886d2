import type { RunEvery } from '../../../exactTimer';
import { type Store, watch } from '../../../store';
import { displayNameOf } from '../../account';
import { type Guests, isWebinarOpen, leadsProduction, openProductionId } from '../../guests';
import { guestNameOf, isSharedScreen } from '../../remote';
import type { StudioState } from '../../runtime';
import { guestAudioChannelName, isSilent, MICROPHONE_CHANNEL, type Sound } from '../../sound';
import { HOST, type PersonId } from '../stage/choices';
import { detectTalking, NOBODY_TALKS, type Voice } from './detectTalking';

const LISTENS_EVERY_MS = 100;
/** Repeats who is talking, for people who have joined since. */
const TELLS_AGAIN_AFTER_MS = 10_000;

type Levels = Pick<Sound['levels'], 'activity'>;

/**
 * Lists everybody who is not muted. It ignores `contributorSelfMuted`: guests who mute themselves send silence anyway,
 * and the list of guests is late to report that they are back.
 */
export const listOpenVoices = ({ channels, relays }: StudioState, levels: Levels): Voice[] => {
  const voices: Voice[] = [];
  if (!isSilent(channels, MICROPHONE_CHANNEL)) voices.push({ id: HOST, level: levels.activity(MICROPHONE_CHANNEL) });
  for (const relay of relays) {
    const name = guestAudioChannelName(relay);
    const isMuted = isSilent(channels, name) || relay.remoteAudioMuted;
    // Two guests may share a channel's name, but the channel belongs to only one of them.
    if (!isMuted && channels[name]?.sourceId === relay.id && !isSharedScreen(relay))
      voices.push({ id: relay.id, level: levels.activity(name) });
  }
  return voices;
};

const nameOf = ({ user, relays }: StudioState, id: PersonId | null): string => {
  if (id === HOST) return displayNameOf(user) || 'Host';
  const relay = relays.find((one) => one.id === id);
  return relay ? guestNameOf(relay).trim() : '';
};

/** The production to report for; empty if another Studio leads it. */
const openRoomOf = (state: StudioState): string =>
  isWebinarOpen(state) && leadsProduction(state) ? openProductionId(state) : '';

type Given = {
  store: Store<StudioState>;
  levels: Levels;
  ask: Guests['ask'];
  setTalking: (id: PersonId | null) => void;
  isRoomClosed: Sound['isRoomClosed'];
  runEvery: RunEvery;
};

/** Follows the levels of the people in the webinar, and tells the stage and the room who is talking. */
export const followTalking = ({ store, levels, ask, setTalking, isRoomClosed, runEvery }: Given): (() => void) => {
  let talking = NOBODY_TALKS;
  let stopListening = () => {};
  let told = { productionId: '', name: '', at: 0 };

  const tell = (productionId: string, name: string) => {
    const now = performance.now();
    const isNews = name !== told.name || (name && now - told.at >= TELLS_AGAIN_AFTER_MS);
    if (!isNews) return;
    told = { productionId, name, at: now };
    // Ignore a failure: somebody else may be talking soon.
    ask('setWebinarTalking', { productionId, name }).catch(() => {});
  };
  const listen = () => {
    const state = store.getState();
    talking = detectTalking(talking, listOpenVoices(state, levels), performance.now());
    setTalking(talking.id);
    // The audience does not learn who speaks in a closed session.
    const room = isRoomClosed() ? '' : openRoomOf(state);
    if (room) tell(room, nameOf(state, talking.id));
    else tell(told.productionId, '');
  };
  const stop = () => {
    stopListening();
    tell(told.productionId, '');
  };
  const follow = () => {
    stop();
    talking = NOBODY_TALKS;
    if (store.getState().system === 'varbinar') stopListening = runEvery(LISTENS_EVERY_MS, listen);
  };
  const stopFollowing = watch(store, ({ system }) => system, follow);
  follow();
  return () => {
    stopFollowing();
    stop();
  };
};
