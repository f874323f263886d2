import type { Accounts } from './accounts/accounts';
import { createReadyAccount } from './accounts/readyAccount';
import { isTeam } from './accounts/team';
import { isGuest } from './guests/account';
import type { Service } from './service';
import type { Settings } from './settings';
import { receiveSuccessors, waitForTurn } from './turns';

const ENDS_WITHIN_MS = 3000;

type TerminalOutput = NodeJS.WriteStream & { _handle?: { setBlocking?: (isBlocking: boolean) => void } };

/** After Ctrl+S in a terminal, Node.js would wait before it prints, and every show would wait with it. */
export const neverWaitForTerminal = (): void => {
  for (const output of [process.stdout, process.stderr] as TerminalOutput[]) {
    if (output.isTTY) output._handle?.setBlocking?.(false);
    // Ignore a terminal that has been closed.
    output.on('error', () => {});
  }
};

const TO_TRY = [
  ['connect EMAIL', 'gives an account connected platforms'],
  ['guest LINK NAME', 'joins by an invite link, with picture and sound'],
  ['audience LINK 60', 'brings sixty people who listen to a webinar'],
  ['phone EMAIL', "goes live on an account's phone, which asks Studio to join"],
  ['answer REFERENCE TEXT', 'answers a support ticket; without a text, closes it'],
  ['announce TITLE TEXT', 'leaves a message for everybody'],
  ['usage EMAIL', "prints what an account's Studio has reported"],
  ['daw [FILE]', 'plays a DAW with the plug-in, for the source "DAW Audio"'],
] as const;

/**
 * Helps a newcomer sign in. No password is built in, so the first one is random and shown only once. Whoever has missed
 * it gets another one.
 */
const explainAccounts = async (accounts: Accounts): Promise<void> => {
  console.log('To register, choose "Create an account" in Studio. The code that it asks for appears here.');
  // The commands below make accounts of their own, with which nobody signs in.
  const [first, ...others] = accounts.all().filter((account) => !isTeam(account) && !isGuest(account));
  if (!first) {
    const { account, password } = await createReadyAccount(accounts);
    console.log(`Or sign in with this new account: ${account.email}, password ${password}`);
  } else {
    const whose = others.length === 0 ? `as ${first.email}` : 'with your own account';
    console.log(
      `Or sign in ${whose}. If you do not know the password, choose "Forgot password?": a new one appears here.`,
    );
  }
  console.log('To try things out, run "npm run service --" with:');
  for (const [command, purpose] of TO_TRY) console.log(`  ${command.padEnd(24)} ${purpose}`);
};

export const welcome = async ({ addresses, accounts }: Service): Promise<void> => {
  if (!addresses.control) await explainAccounts(accounts);
  // Test harnesses read the addresses from this line.
  const list = Object.entries(addresses).map(([name, address]) => `${name} ${address}`);
  console.log(`The online service is ready: ${list.join(', ')}`);
};

export const endTogether = (service: Service): void => {
  const successors = receiveSuccessors(Number(new URL(service.addresses.user).port));
  let isEnding = false;
  const end = () => {
    if (isEnding) return;
    isEnding = true;
    setTimeout(() => process.exit(1), ENDS_WITHIN_MS).unref();
    service.dispose().then(() => process.exit());
  };
  process.on('SIGINT', end);
  // The Studio that started this service has closed, but another one may be on air through it.
  for (const signal of ['SIGTERM', 'SIGHUP'] as const)
    process.on(signal, () => (successors.count() > 0 ? successors.whenAllHaveGone(end) : end()));
};

const isOurService = async ({ host, userPort }: Settings): Promise<boolean> => {
  const headers = { 'x-app-version': '3.0.0' };
  const asked = fetch(`http://${host}:${userPort}/auth/get-varnelo-key`, {
    headers,
    signal: AbortSignal.timeout(2000),
  });
  const answer = await asked.then((response) => response.json()).catch(() => undefined);
  return typeof (answer as { key?: unknown } | undefined)?.key === 'string';
};

/** If the service already runs, this one waits to replace it: the first may belong to a Studio that is closing. */
export const startInTurn = async (settings: Settings, start: () => Promise<Service>): Promise<Service> => {
  for (let isFirst = true; ; isFirst = false) {
    try {
      return await start();
    } catch (error) {
      const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
      if (!isTaken || !(await isOurService(settings))) throw error;
      if (isFirst) console.log('The online service is already running on this computer.');
      await waitForTurn(settings.userPort);
    }
  }
};

export const explainFailure = (error: unknown): void => {
  const { code, port } = error as NodeJS.ErrnoException & { port?: number };
  if (code === 'ENOSPC') {
    console.error('The disk is full. Free some space, then start the service again.');
    process.exitCode = 1;
    return;
  }
  if (code !== 'EADDRINUSE') throw error;
  console.error(
    `Port ${port} is taken by another program. To choose other ports, set VARNELO_LOCAL_USER_PORT, VARNELO_LOCAL_MEDIA_PORT and VARNELO_LOCAL_RTMP_PORT.`,
  );
  process.exitCode = 1;
};
