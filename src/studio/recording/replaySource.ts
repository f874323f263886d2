import type { OutputQuality } from '../scenes';
import type { FedFragment } from './fragments';
import { createFeed, type Feed, type Lending } from './lending';
import type { ProgramStream } from './programStream';
import { createMediaRecorderWithFallback, formatOf, type RecorderClass, runRecorder } from './recorders';

/** Both encoders run for this long, so that the buffer's own has reached the recording's first picture. */
const OVERLAP_MS = 300;
/** Long enough for the current fragment and the next one. */
const PAST_THE_END_WITHIN_MS = 3000;

type Given = {
  program: ProgramStream;
  quality: OutputQuality;
  Recorder: RecorderClass;
  lent: Lending['lent'];
  onFragment: (fragment: FedFragment) => void;
  onBroken: () => void;
};

/** Listens until a fragment begins after this moment: the fragment before it holds the end of the broadcast. */
const listenToTheEnd = (feed: Feed, onFragment: Given['onFragment']) =>
  new Promise<void>((resolve) => {
    const endedAt = performance.now();
    const done = () => {
      clearTimeout(limit);
      feed.listeners.delete(listener);
      resolve();
    };
    const listener = (fragment: FedFragment) =>
      fragment.beginsAt < endedAt ? onFragment({ ...fragment, cutAt: endedAt }) : done();
    const limit = setTimeout(done, PAST_THE_END_WITHIN_MS);
    feed.listeners.add(listener);
  });

/** Encodes the program from now on. Uses the recording's encoder while one of the same format runs, else its own. */
export const openReplaySource = ({ program, quality, Recorder, lent, ...given }: Given) => {
  const openedAt = performance.now();
  const createRecorder = () => createMediaRecorderWithFallback(program.stream, quality, Recorder);
  const { mimeType } = createRecorder();
  const format = program.hasSound && formatOf(mimeType, quality);
  /** The current encoder. Its own one has no `stop` while it still waits for picture and sound. */
  let serving: { borrowed?: Feed; stop?: () => Promise<void> } | undefined;
  let relieved: Promise<unknown> = Promise.resolve();

  /** Drops the first fragment of a recording that was already running: part of it was never on air. */
  const onFragment = (fragment: FedFragment) => {
    if (fragment.beginsAt >= openedAt) given.onFragment(fragment);
  };

  const encode = async (own: NonNullable<typeof serving>) => {
    await program.soundFlows();
    if (serving === own) await program.untilPictureIsDue();
    if (serving !== own) return;
    const { recorder } = createRecorder();
    const feed = createFeed(mimeType);
    feed.listeners.add(onFragment);
    own.stop = runRecorder(recorder, { onChunk: feed.take, onBroken: () => serving === own && given.onBroken() });
  };

  const follow = async () => {
    const loan = lent.getState();
    const borrowed = loan?.format === format ? loan.feed : undefined;
    if (serving && serving.borrowed === borrowed) return;
    const stopOwn = serving?.stop;
    if (stopOwn) relieved = new Promise((goOn) => setTimeout(goOn, OVERLAP_MS)).then(stopOwn);
    serving = { borrowed };
    if (borrowed) borrowed.listeners.add(onFragment);
    else await encode(serving);
  };

  const stopFollowing = lent.subscribe(() => void follow().catch(given.onBroken));
  return {
    mimeType,
    started: follow(),
    /** Resolves after the last fragment. */
    stop: async () => {
      const { borrowed, stop } = serving ?? {};
      serving = undefined;
      stopFollowing();
      borrowed?.listeners.delete(onFragment);
      await Promise.all([relieved, borrowed ? listenToTheEnd(borrowed, onFragment) : stop?.()]);
    },
  };
};
