/*
 * Connects the encoders to the page and to the session: the page can ask for the preparation and
 * hears when it takes long, and each session report lets the tests stop or continue.
 */
import type { Shared } from '../../shared';
import type { createSessionState } from '../../system/sessionState';
import { createEncoders } from './encoders';

type Given = Pick<Shared, 'bridge' | 'findMediaTools' | 'profileFolder' | 'env' | 'tellPage'> & {
  mainWindow: Pick<Shared['mainWindow'], 'push'>;
  sessionState: ReturnType<typeof createSessionState>;
};

export const registerEncoders = ({ bridge, mainWindow, sessionState, tellPage, ...given }: Given) => {
  /** Lines from before the event log opens. It opens with the Studio, after the tests. */
  let untold: string[] | undefined = [];
  const encoders = createEncoders({
    ...given,
    isBusy: sessionState.isBusy,
    tell: (line) => {
      if (untold) untold.push(line);
      else tellPage(line);
    },
    onPreparing: () => mainWindow.push(bridge.eventChannel('hardware', 'onPreparing'), { at: Date.now() }),
  });
  // The first report hands over the collected lines in their order. From then on `untold` is
  // undefined, and new lines go straight to the page.
  sessionState.onReported(() => {
    for (const line of untold ?? []) tellPage(line);
    untold = undefined;
    encoders.followWork();
  });
  bridge.answer('hardware', 'prepare', encoders.prepare);
  return encoders;
};
