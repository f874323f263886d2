/*
 * Measures load for three consumers: a figure for the whole computer pushed to the page, a line of
 * text for the event log, and samples that the page requests. The page also begins, fills, ends
 * and reveals a profile through the bridge, and all these calls share one profile file. Both
 * timers run from registration until the release at quit.
 */
import { availableParallelism, release, totalmem } from 'node:os';
import { messageOf } from '../../bridge/reading';
import { createProcessLoad } from '../../shell/index';
import type { Shared } from '../shared';
import type { AtQuit } from '../shutdown/shutdown';
import { createComputerLoad } from './computerLoad';
import { loadLine, sampleOf } from './figures';
import { createProfileFile } from './profileFile';

/** The page uses these figures when a picture freezes, which it notices after four seconds. */
const COMPUTER_EVERY_MS = 4000;
const LINE_EVERY_MS = 20_000;

type Given = Pick<Shared, 'bridge' | 'profileFolder' | 'showItemInFolder' | 'tellPage'> & {
  mainWindow: Pick<Shared['mainWindow'], 'push'>;
  urls: Pick<Shared['urls'], 'appVersion'>;
  browserVersion: () => Promise<string>;
};

/** Reports the load of the Studio and the computer to the event log, the page and performance profiles. */
export const registerLoad = (given: Given): AtQuit => {
  const { bridge, mainWindow, tellPage } = given;
  const cores = availableParallelism();
  const file = createProfileFile(given.profileFolder);
  const sinceLastSample = createProcessLoad();

  // Each consumer has its own meter, because a reading covers the time since that meter's previous
  // call. If the 20-second line shared this one, it would cover 4 seconds at most.
  const computerLoad = createComputerLoad();
  const computer = setInterval(() => {
    // A counter reset gives undefined, which is sent as -1, as in the text line.
    const systemCpuPercent = computerLoad() ?? -1;
    mainWindow.push(bridge.eventChannel('stream', 'onSystemCpu'), { systemCpuPercent, cores });
  }, COMPUTER_EVERY_MS);
  const sinceLastLine = createProcessLoad();
  const computerSinceLastLine = createComputerLoad();
  const line = setInterval(() => tellPage(loadLine(sinceLastLine(), computerSinceLastLine(), cores)), LINE_EVERY_MS);

  bridge.answer('perf', 'sample', () => {
    // Times the measurement itself, rounded to a tenth of a millisecond: 3.14 becomes 3.1.
    const beganAt = performance.now();
    const sample = sampleOf(sinceLastSample());
    return { ok: true as const, ...sample, mainOverheadMs: Math.round((performance.now() - beganAt) * 10) / 10 };
  });
  // A failure, for example when the folder cannot be made, becomes an answer that the page can
  // show. Errors of the opened stream come later and do not arrive here.
  bridge.answer('perf', 'begin', async () => {
    try {
      const filePath = await file.begin({
        app: given.urls.appVersion,
        browser: await given.browserVersion(),
        platform: `${process.platform} ${release()}`,
        cpus: cores,
        totalMemMb: Math.round(totalmem() / 2 ** 20),
      });
      return { ok: true as const, filePath };
    } catch (failure) {
      return { ok: false as const, message: messageOf(failure, 'The profile could not be written.') };
    }
  });
  bridge.receive('perf', 'write', ({ lines }) => {
    // Checks each entry at run time, because the declared type does not bind what the page sends.
    for (const text of lines) if (typeof text === 'string' && text) file.write(text);
  });
  bridge.answer('perf', 'end', async () => ({ ok: true as const, filePath: await file.end() }));
  bridge.answer('perf', 'reveal', async () => {
    const filePath = file.path();
    // The path is empty until a profile has begun.
    if (!filePath) return { ok: false as const, message: 'No profile has been recorded yet.' };
    await given.showItemInFolder(filePath);
    return { ok: true as const, filePath };
  });

  return {
    releases: {
      // An active interval would keep the process alive.
      processMetrics: () => {
        clearInterval(computer);
        clearInterval(line);
      },
    },
  };
};
