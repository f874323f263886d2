import { membersLike, type StatePart } from '../runtime';
import { clampFadeMs } from './takeModel';

export type StreamMetrics = {
  fps: number;
  bitrateKbps: number;
  time: string;
  frame?: number;
  drop?: number;
  /** Frames were last dropped because the upload was too slow, not because the computer was busy. */
  isLineTooSlow?: boolean;
  audioBitrateKbps?: number;
  targetVideoBitrateKbps?: number;
  targetAudioBitrateKbps?: number;
  targetFps?: number;
  frameWidth?: number;
  frameHeight?: number;
  /** The video encoder, by the browser's name for it. */
  encoder?: string;
  qualityLimitationReason?: string;
  /** The settings that the ingest has lowered. */
  effectiveQualityLimitations?: string[];
  sizeKiB?: number;
  programRenderFps?: number;
  programDrawMs?: number;
  programSourceCount?: number;
  programCanvas?: string;
  updatedAt?: number;
};
/** A message of the audience or the host, with all other fields that the service sends. */
export type ChatItem = Record<string, unknown> & {
  id: string;
  /** "comment", "reaction", "gift" or "share". */
  type: string;
  /** Contains emotes as "[emote:ADDRESS]". */
  value: string;
  platformName: string;
  profileDisplayName: string;
  profilePhotoUrl: string;
  timestamp: number;
  paidStars: number;
  isCommentByStreamer: boolean;
};

/**
 * How many TAKEs by their own key have brought something new to Vero during a show. `removals` are those that took
 * something away or corrected a text, since the Studio opened.
 */
export type TakesLearned = { sources: number; guests: number; removals: number };

export type ProgramState = {
  /** "studio" shows Preview and Vero, "single" one canvas that is on air as it is edited. */
  studioScreenMode: 'studio' | 'single';
  programTakeEpoch: number;
  takesLearned: TakesLearned;
  veroSync: boolean;
  veroSyncTransition: 'cut' | 'fade';
  fadeSeconds: number;
  streamMetrics: StreamMetrics;
  /** The newest first. The chat box on the canvas shows them too. */
  chatData: ChatItem[];
};

declare module '../runtime/state' {
  interface StudioState extends ProgramState {}
}

const NONE_LEARNED: TakesLearned = { sources: 0, guests: 0, removals: 0 };

export const programPart: StatePart<ProgramState> = {
  initial: () => ({
    studioScreenMode: 'studio',
    programTakeEpoch: 0,
    takesLearned: NONE_LEARNED,
    veroSync: false,
    veroSyncTransition: 'fade',
    fadeSeconds: 0.4,
    streamMetrics: { fps: 0, bitrateKbps: 0, time: '00:00:00.00' },
    chatData: [],
  }),
  // Vero Mode opens the way to the audience, so it is off after a start.
  saved: ['studioScreenMode', 'veroSyncTransition', 'fadeSeconds', 'takesLearned'],
  restore: ({ studioScreenMode, veroSyncTransition, fadeSeconds, takesLearned }) => ({
    studioScreenMode: studioScreenMode === 'single' ? 'single' : 'studio',
    veroSyncTransition: veroSyncTransition === 'cut' ? 'cut' : 'fade',
    fadeSeconds: clampFadeMs(Number(fadeSeconds) * 1000) / 1000,
    // Today another operator may hide something on Preview and believe that viewers no longer see it.
    takesLearned: { ...NONE_LEARNED, ...membersLike(NONE_LEARNED, takesLearned), removals: 0 },
  }),
};
