/*
 * Plays an invented audience to the Studio of a broadcast: the viewer counts once, then numbered
 * comments at a steady rate. A POST turns its body into settings and replaces the audience that
 * was playing, since there is a single clock. The comment number runs on from one audience to the
 * next, so ids do not repeat, and the GET returns how many were written.
 */
import type { ChatData } from '../chat/chat';
import { asFields, asNumber, asText, type Fields } from '../http/fields';
import type { Routes } from '../http/routes';
import type { LiveSocket } from '../realtime/liveSocket';

/** The audience that a test plays for a broadcast, until it asks for another one. */
export type GivenAudience = {
  /**
   * Zero, or no value, sends the viewer counts and no comments.
   */
  commentsPerSecond?: number;
  platforms?: string[];
  /** Some comments are paid gifts, or hold emotes. */
  gifts?: boolean;
  emotes?: boolean;
  /** By platform. */
  viewers?: Record<string, number>;
};

/**
 * At 100 comments per second, a tick has about 5 to send.
 */
const TICK_MS = 50;
const PLATFORMS = ['YouTube', 'Twitch', 'Facebook', 'Kick', 'TikTok'];
/**
 * Six names and five texts take turns, so a pair of them comes back after 30 comments.
 */
const NAMES = ['Mara', 'Jonas', 'Ji-woo', 'ليلى', 'Ana', 'Björn'];
const WORDS = [
  'Hello from the harbour!',
  '🔥🔥🔥',
  'Which song was that?',
  'مرحبا من القاهرة',
  '👨‍👩‍👧 are all watching',
];
const EMOTE = '[emote:https://emotes.varnelo.example/wave.png]';

/**
 * Goes round the list; an empty list gives `undefined`.
 */
const pick = <Item>(items: readonly Item[], number: number): Item | undefined => items[number % items.length];

/** Each comment has its number in its text, so that a test can find the one it waits for. */
const writeComment = (number: number, { platforms = PLATFORMS, gifts, emotes }: GivenAudience) => {
  // Every tenth comment is a gift, without text and before any emote: number 10 pays 55 stars,
  // number 20 pays 5.
  const isGift = gifts === true && number % 10 === 0;
  // Number 12 reads `12 Which song was that?`.
  const text = `${number} ${pick(WORDS, number)}`;
  return {
    id: `audience-${number}`,
    type: isGift ? 'gift' : 'comment',
    platformName: pick(platforms, number),
    profileDisplayName: pick(NAMES, number),
    value: isGift ? '' : emotes && number % 7 === 0 ? `${text} ${EMOTE}` : text,
    ...(isGift && { paidStars: 5 * (1 + (number % 20)) }),
    timestamp: Date.now(),
  };
};

/**
 * Platforms that are not a list are left out, so that the default list applies.
 */
const readAudience = (body: Fields): GivenAudience => ({
  commentsPerSecond: asNumber(body.commentsPerSecond) ?? 0,
  ...(Array.isArray(body.platforms) && { platforms: body.platforms.map(asText) }),
  gifts: body.gifts === true,
  emotes: body.emotes === true,
  viewers: asFields(body.viewers) as Record<string, number>,
});

export const createAudienceControl = () => {
  let clock: NodeJS.Timeout | undefined;
  let written = 0;

  const play = (audience: GivenAudience, tell: (data: ChatData) => void) => {
    // Stops the earlier audience first, even if the new one has no comments.
    clearInterval(clock);
    const { commentsPerSecond = 0, viewers = {} } = audience;
    const counts = Object.entries(viewers).map(([platform, count]) => ({ platform, count }));
    if (counts.length > 0) tell({ viewers: counts });
    const beganAt = Date.now();
    const before = written;
    if (commentsPerSecond <= 0) return;
    clock = setInterval(() => {
      // Counts from the time passed, not from the ticks, so a late tick catches up. With 40
      // written before, 10 per second and 2350 ms, 63 are due.
      const due = before + Math.floor(((Date.now() - beganAt) * commentsPerSecond) / 1000);
      // One by one, as platforms send them.
      for (; written < due; written += 1) tell({ chatData: [writeComment(written + 1, audience)] });
    }, TICK_MS);
  };

  return {
    createRoutes: (live: LiveSocket): Routes => ({
      'POST audience': ({ body }) => {
        const streamId = asText(body.streamId);
        play(readAudience(body), (data) => live.tell(streamId, 'Chat-Data', data));
      },
      'GET audience': () => ({ written }),
    }),
    // The interval would otherwise keep running and hold the process open.
    dispose: () => clearInterval(clock),
  };
};
