/*
 * Builds the checklist that is shown before going live, and a short summary of the stream, from
 * the same state and signals. `readyChecks` puts its rows in a fixed order and takes some of them
 * from small helpers; the row for films is there only if a film returns. `streamSummary` uses the
 * same microphone check and format text, so the two agree on both.
 */
import type { Composition } from '../../composition';
import { hubDestinationName, isSelected, whyLeftOut } from '../../destinations';
import type { StudioState } from '../../runtime';
import type { UnheardBecause } from '../../sound';
import { presetSize } from '../qualityPresets';
import { sentTitle, type Titled, veroQuality } from '../start/startConfig';

export type ReadyCheck = {
  label: string;
  /** Only `REQUIRED` prevents going live. */
  state: 'READY' | 'WARNING' | 'REQUIRED' | 'OPTIONAL';
  detail: string;
};

export type Signals = {
  hasPicture: boolean;
  /** The names of films that have hidden themselves, and that the show plays again. */
  returningFilms?: string;
  /** Whether viewers would hear the room, through any microphone. */
  isRoomHeard: boolean;
  /** Why they would not hear the Mic. */
  unheardBecause?: UnheardBecause;
  /** Why no file can be written to the recording folder. */
  recordingProblem?: string;
};
type Given = Signals &
  Titled &
  Pick<StudioState, 'destinations' | 'networkHealth' | 'quality' | 'isRecordingLocal' | 'recordLocally'>;

/**
 * A layer that lacks these fields counts as shown; only an explicit `false` hides it.
 */
const isShown = ({ visible, enabled }: { visible?: boolean; enabled?: boolean }) =>
  visible !== false && enabled !== false;

/** Whether the program shows more than text. `isCapturing` says whether a source delivers a picture. */
export const hasPictureSignal = (
  { cameraSources, screenShares, imageLayers, remoteSources, mediaSources, webSources }: Composition,
  isCapturing: (sourceId: string) => boolean,
): boolean =>
  cameraSources.some((camera) => isShown(camera) && isCapturing(camera.id)) ||
  screenShares.some((share) => isShown(share) && !share.unresolved) ||
  [...imageLayers, ...remoteSources, ...webSources].some(isShown) ||
  mediaSources.some(
    (clip) => clip.kind === 'video' && !clip.missing && !clip.stageHidden && (isShown(clip) || clip.isOver),
  );

/**
 * The order decides: a running recording is READY whatever else is set, and a folder problem
 * matters only once recording is armed.
 */
const recordingCheck = ({ isRecordingLocal, recordLocally, recordingProblem }: Given): ReadyCheck => {
  const label = 'Recording';
  if (isRecordingLocal) return { label, state: 'READY', detail: 'Recording now' };
  if (!recordLocally) return { label, state: 'OPTIONAL', detail: 'Not armed' };
  return recordingProblem
    ? { label, state: 'WARNING', detail: recordingProblem }
    : { label, state: 'OPTIONAL', detail: 'Armed for Go Vero' };
};

/**
 * Returns a list, so that the caller can spread it and no row appears when no film is named.
 */
const filmsCheck = ({ returningFilms }: Given): ReadyCheck[] => {
  const detail = `The show plays ${returningFilms} again. Delete what viewers must not see.`;
  return returningFilms ? [{ label: 'Films', state: 'OPTIONAL', detail }] : [];
};

/**
 * The `Record` type makes the compiler ask for a text whenever a new reason is added.
 */
const UNHEARD: Record<UnheardBecause, string> = {
  'master-muted': 'Vero audio is muted: viewers hear nothing',
  'master-fader': 'The Master fader is at the bottom: viewers hear nothing',
  muted: 'Microphone channel is muted',
  solo: 'Another channel is soloed',
  fader: "The microphone's fader is at the bottom",
  routing: 'The microphone is off the broadcast (Routing)',
};

/**
 * Being heard through any microphone outranks the reason why the Mic is not: a muted Mic beside an
 * open headset is still READY.
 */
const checkMicrophone = ({ isRoomHeard, unheardBecause }: Given): Pick<ReadyCheck, 'state' | 'detail'> => {
  if (isRoomHeard) return { state: 'READY', detail: 'Microphone is on' };
  return { state: 'WARNING', detail: unheardBecause ? UNHEARD[unheardBecause] : 'No live microphone track' };
};

/**
 * Reads the values that `veroQuality` returns and not the raw settings. The orientation decides
 * which side comes first: 1280x720 in portrait gives "720x1280".
 */
const formatOf = ({ quality }: Pick<Given, 'quality'>) => {
  const { resolution, orientation, fps } = veroQuality(quality);
  const { width, height } = presetSize(resolution, orientation);
  return `${width}x${height} · ${fps} fps`;
};

/** The others get the show without those that are left out. */
const destinationsState = (selected: number, leftOut: number): ReadyCheck['state'] => {
  // This test must come first. With nothing selected both numbers are 0, so they are equal and the
  // result is REQUIRED. With 2 selected, 1 left out gives WARNING and 2 give REQUIRED.
  if (leftOut === selected) return 'REQUIRED';
  return leftOut > 0 ? 'WARNING' : 'READY';
};

/**
 * Only the network and destination rows can become REQUIRED. A missing picture or microphone gives
 * a warning, because a show may go out without either.
 */
export const readyChecks = (given: Given): ReadyCheck[] => {
  const { destinations, networkHealth } = given;
  const selected = destinations.filter(isSelected);
  // The reason doubles as the filter: a destination is left out if `whyLeftOut` returns a text,
  // and the same text appears in the detail below.
  const leftOut = selected.filter(whyLeftOut);
  // Used only while online. A latency of null means there is no number to show, but 0 would be
  // shown.
  const latency =
    networkHealth.latencyMs === null ? 'Online' : `Online · ${networkHealth.latencyMs} ms service latency`;
  return [
    {
      label: 'Visual signal',
      state: given.hasPicture ? 'READY' : 'WARNING',
      detail: given.hasPicture ? `${formatOf(given)} configured` : 'No active camera, screen, guest or image',
    },
    ...filmsCheck(given),
    { label: 'Microphone', ...checkMicrophone(given) },
    {
      label: 'Network connection',
      state: networkHealth.online ? 'READY' : 'REQUIRED',
      detail: networkHealth.online ? latency : 'Offline',
    },
    {
      label: 'Broadcast destinations',
      state: destinationsState(selected.length, leftOut.length),
      detail:
        selected.length > 0
          ? [
              `${selected.length} selected`,
              ...leftOut.map((one) => `${hubDestinationName(one)}: ${whyLeftOut(one)}`),
            ].join(' · ')
          : 'No destination configured',
    },
    recordingCheck(given),
  ];
};

export const streamSummary = (given: Given): Record<string, string> => {
  const { quality, destinations } = given;
  // Counts the `enabled` flag alone, whereas `readyChecks` asks `isSelected`. A disabled
  // destination that still waits for its key can therefore be in the checklist's number and not in
  // this one.
  const count = destinations.filter(({ enabled }) => enabled).length;
  const isHeard = checkMicrophone(given).state === 'READY';
  return {
    Title: sentTitle(given) || 'Untitled stream',
    Destinations: `${count} enabled destination${count === 1 ? '' : 's'}`,
    Picture: `${formatOf(given)} · ${(veroQuality(quality).videoBitrate / 1000).toFixed(1)} Mbps`,
    Sound: `${quality.audioBitrate} kbps · ${isHeard ? 'microphone active' : 'no active microphone'}`,
  };
};
