/** The online service on this computer, for trying and testing the Studio without the real one. */

import {
  announce,
  answerTicket,
  bringAudience,
  connectAccounts,
  goLiveOnPhone,
  joinFromTerminal,
  printUsage,
} from './commands';
import { playDaw } from './daw/terminal';
import { createMediaServer } from './media';
import { startService } from './service';
import { readSettings } from './settings';
import { endTogether, explainFailure, neverWaitForTerminal, startInTurn, welcome } from './terminal';

neverWaitForTerminal();

const settings = readSettings(process.env);
const [command, ...given] = process.argv.slice(2);

if (command === 'connect') {
  connectAccounts(settings, given);
} else if (command === 'guest') {
  await joinFromTerminal(settings, given);
} else if (command === 'audience') {
  await bringAudience(settings, given);
} else if (command === 'phone') {
  await goLiveOnPhone(settings, given);
} else if (command === 'answer') {
  await answerTicket(settings, given);
} else if (command === 'announce') {
  await announce(settings, given);
} else if (command === 'usage') {
  printUsage(settings, given);
} else if (command === 'daw') {
  playDaw(given);
} else {
  try {
    const service = await startInTurn(settings, () => startService(settings, createMediaServer));
    endTogether(service);
    // Every show runs in this process, so an error in one call must not end it.
    process.on('uncaughtException', (error) => console.error(error));
    await welcome(service);
  } catch (error) {
    explainFailure(error);
  }
}
