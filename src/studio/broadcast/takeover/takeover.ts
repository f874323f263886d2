import type { Program } from '../../program';
import { patch, type Store, type StudioState } from '../../runtime';
import type { Recovery } from '../recovery/recovery';
import { awaitSound, type HeldSound } from './awaitSound';
import { awaitSources, type Sources } from './awaitSources';
import { GOES_ON_WITHIN_MS, type Interrupted } from './showOnAir';

/** What makes one page after the other stop must not throw the audience in and out. */
const MOST_DEATHS = 2;
const STOPPED_ON_AIR = 'The Studio stopped while you were on air. Your program and its destinations are back.';
const STOPPED_EARLIER =
  'The Studio stopped before you were on air. Nothing is going out. Your program and its destinations are back.';

type Given = Omit<Sources, 'program' | 'channels'> & {
  sound: HeldSound;
  /** False in an ordinary browser, where only the operator can share a screen again. */
  findsScreens: boolean;
  store: Store<StudioState>;
  program: Program['onAir'];
  goOn: Recovery['takeOver'];
};

/**
 * What becomes of a broadcast whose page has died. It was running, so it is what the operator has chosen, and goes on
 * by itself; only when that would come as a surprise it takes a press. Gives back when the program is whole again.
 */
export const createTakeover =
  ({ store, program, goOn, sound, findsScreens, ...sources }: Given) =>
  ({ show, goneForMs, recentDeaths }: Interrupted): Promise<void> => {
    const { composition } = program.getState();
    const isWhole = awaitSources({
      ...sources,
      program: findsScreens ? composition : { ...composition, screenShares: [] },
      channels: store.getState().channels,
    });
    const isSurprise = goneForMs > GOES_ON_WITHIN_MS || recentDeaths > MOST_DEATHS;
    if (show.broadcast === 'undecided' && !show.veroFailure)
      patch(store, { veroFailure: { message: STOPPED_EARLIER } });
    else if (show.broadcast === 'running' && isSurprise) patch(store, { veroFailure: { message: STOPPED_ON_AIR } });
    else if (show.broadcast === 'running') {
      const isReady = isWhole.then(() => awaitSound(sound));
      goOn({ veroStartedAt: show.veroStartedAt, silentForMs: goneForMs, isReady });
    }
    return isWhole;
  };
