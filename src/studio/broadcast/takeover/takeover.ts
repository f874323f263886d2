import type { Program } from '../../program';
import { patch, type Store, type StudioState } from '../../runtime';
import type { Recovery } from '../recovery/recovery';
import { awaitSound, type HeldSound } from './awaitSound';
import { awaitSources, type Sources } from './awaitSources';
import { ENDED, endedText, MICROPHONES_MUTED, RESUMES_WITHIN_MS } from './longGap';
import type { Interrupted } from './showOnAir';

/** After more deaths than this, the broadcast waits for a press: the audience must not be cut off again and again. */
const MOST_DEATHS = 2;
const RESTORED = 'Your program and destinations are restored.';
const STOPPED_ON_AIR = `Studio stopped while you were on air. You are off air. ${RESTORED}`;
const STOPPED_EARLIER = `Studio stopped before you went live. You are off air. ${RESTORED}`;

type Given = Omit<Sources, 'program' | 'channels'> & {
  sound: HeldSound;
  /** False in an ordinary browser, where only the operator can share a screen again. */
  findsScreens: boolean;
  store: Store<StudioState>;
  program: Program['onAir'];
  resume: Recovery['takeOver'];
};

/**
 * Resumes a broadcast whose page has died. The operator had started it, so it resumes by itself; it waits for a press only
 * if resuming would surprise them. Resolves when the program is complete again.
 */
export const createTakeover =
  ({ store, program, resume, sound, findsScreens, ...sources }: Given) =>
  ({ show, goneForMs, recentDeaths }: Interrupted): Promise<void> => {
    const { composition } = program.getState();
    const isWhole = awaitSources({
      ...sources,
      program: findsScreens ? composition : { ...composition, screenShares: [] },
      channels: store.getState().channels,
    });
    const isLongGone = goneForMs > RESUMES_WITHIN_MS;
    if (show.broadcast === 'undecided' && !show.veroFailure)
      patch(store, { veroFailure: { message: STOPPED_EARLIER } });
    else if (show.broadcast === 'running' && isLongGone)
      patch(store, {
        veroFailure: {
          title: ENDED,
          message: `${endedText(show.veroSetup?.streamTitle, goneForMs)} ${MICROPHONES_MUTED} ${RESTORED}`,
        },
      });
    else if (show.broadcast === 'running' && recentDeaths > MOST_DEATHS)
      patch(store, { veroFailure: { message: STOPPED_ON_AIR } });
    else if (show.broadcast === 'running') {
      const isReady = isWhole.then(() => awaitSound(sound));
      resume({ veroStartedAt: show.veroStartedAt, silentForMs: goneForMs, isReady });
    }
    return isWhole;
  };
