/*
 * Carries out the service's commands in a terminal. Each exported function takes the settings and
 * the words typed after the command. Some work on the data folder directly, while others use it
 * just to sign in and then speak over HTTP to the service at the host and user port of the
 * settings, which must be running. A failure that is handled here is printed and sets
 * `process.exitCode`, so that the process still ends by itself. The commands that join something
 * stay until it ends and then call `cleanup`.
 */
import { createInterface } from 'node:readline';
import { cleanup } from 'node-datachannel';
import { createSignIns } from './accounts/signIns';
import { signInTeam } from './accounts/team';
import { signInGuest } from './guests/account';
import { createApi } from './guests/api';
import { joinAsGuest } from './guests/guest';
import { joinAsListener } from './guests/listener';
import { startPhoneLive } from './phone/phone';
import { openData } from './service';
import type { Settings } from './settings';
import { openUsage } from './userApi/usage';

/**
 * Points to this same machine, at the standard port of RTMP.
 */
const RTMP_ADDRESS = 'rtmp://127.0.0.1:1935/live';

/** `connect EMAIL [RTMP ADDRESS]`: gives an account connected platforms, to try them out. */
export const connectAccounts = ({ dataFolder }: Settings, [email = '', rtmpAddress = RTMP_ADDRESS]: string[]): void => {
  const { accounts, connectedAccounts } = openData(dataFolder);
  const account = accounts.findBy('email', email.toLowerCase());
  const isAddress = /^rtmps?:\/\/[^\s/]+/i.test(rtmpAddress);
  if (!account || !isAddress) {
    // If both the account and the address are wrong, the message names the account.
    console.error(account ? `${rtmpAddress} is not an RTMP address.` : `There is no account for "${email}".`);
    process.exitCode = 1;
    return;
  }
  connectedAccounts.giveForTrying(account.id, rtmpAddress);
  console.log(`${email} now has a YouTube and a Facebook account. Their broadcasts go to ${rtmpAddress}/…`);
};

/** `usage EMAIL`: prints the sessions, events and broadcasts that an account's Studio has reported. */
export const printUsage = ({ dataFolder }: Settings, [email = '']: string[]): void => {
  const { accounts, dataFile } = openData(dataFolder);
  const account = accounts.findBy('email', email.toLowerCase());
  if (!account) {
    console.error(`There is no account for "${email}".`);
    process.exitCode = 1;
    return;
  }
  for (const [list, told] of Object.entries(openUsage(dataFile).read())) {
    // The usage lists hold the records of all accounts together, so each list is narrowed to this
    // one. A list without a match still prints its name with 0.
    const own = told.filter(({ accountId }) => accountId === account.id);
    console.log(`${list}: ${own.length}`);
    // The account is the same on every line, so its id is taken out before printing.
    for (const { accountId: _account, ...one } of own) console.log(`  ${JSON.stringify(one)}`);
  }
};

/**
 * Gets a token for the team through the data folder, then posts to the running service with it. A
 * failed call is reported here, but a failed sign-in rejects and reaches the caller.
 */
const sayAsTeam = async (settings: Settings, path: string, body: object): Promise<void> => {
  const { accounts } = openData(settings.dataFolder);
  const accessToken = await signInTeam(accounts, createSignIns(accounts));
  try {
    await createApi(`http://${settings.host}:${settings.userPort}`, accessToken, () => {})('POST', path, body);
  } catch (error) {
    console.error((error as Error).message);
    process.exitCode = 1;
  }
};

/** `answer REFERENCE [TEXT]`: answers a ticket as the team. Without a text, it closes the ticket. */
export const answerTicket = (settings: Settings, [reference = '', ...words]: string[]): Promise<void> =>
  sayAsTeam(settings, `tickets/team/${encodeURIComponent(reference)}`, { text: words.join(' ') });

/** `announce TITLE [TEXT]`: leaves a message that everybody sees once in the Studio. */
export const announce = (settings: Settings, [title = '', ...words]: string[]): Promise<void> =>
  sayAsTeam(settings, 'announcements', { title, body: words.join(' ') });

/** `guest LINK [NAME]`: joins a production from this terminal. */
export const joinFromTerminal = async (settings: Settings, [link = '', ...words]: string[]): Promise<void> => {
  const name = words.join(' ') || 'Guest';
  const { accounts } = openData(settings.dataFolder);
  // The open input keeps the process alive, so both the end of the visit and a failed join have to
  // close it.
  const terminal = createInterface({ input: process.stdin });
  const guest = await joinAsGuest({
    link,
    name,
    userAddress: `http://${settings.host}:${settings.userPort}`,
    accessToken: await signInGuest(accounts, createSignIns(accounts), name),
    say: (line) => console.log(line),
    onReceived: { onPacket: () => {}, onPictureLost: () => {} },
    onEnd: () => {
      terminal.close();
      // Without this, the library's threads keep the process alive for another 8 seconds.
      cleanup();
    },
  }).catch((error) => {
    console.error(`${name} could not join: ${(error as Error).message}`);
    terminal.close();
    process.exitCode = 1;
  });
  // After a failed join, the handler above resolves to `undefined`, and everything is already
  // reported and closed.
  if (!guest) return;

  console.log(
    'Type /speak [WORDS], /camera, /microphone, /turn, /mirror or /leave. Everything else goes to the backstage chat.',
  );
  if (guest.state().webinarRole) console.log('In the webinar: /hand, /share, /chat WORDS, /ask QUESTION, /react clap.');
  // Returns a function, so that the state is read when the command is typed and not when the table
  // below is built.
  const toggle = (name: 'hasCamera' | 'hasMicrophone' | 'isPortrait' | 'isMirrored') => () =>
    guest.change({ [name]: !guest.state()[name] });
  // Kept here and turned over with each `/hand`: the first one sends `true`, the second `false`.
  let isHandRaised = false;
  // Every entry receives the rest of the line as one string; those that need no words ignore it.
  const commands: Record<string, (words: string) => Promise<unknown>> = {
    '/camera': toggle('hasCamera'),
    '/microphone': toggle('hasMicrophone'),
    '/turn': toggle('isPortrait'),
    '/mirror': toggle('isMirrored'),
    '/leave': guest.leave,
    '/speak': guest.speak,
    '/hand': () => {
      isHandRaised = !isHandRaised;
      return guest.webinar.ask({ handRaised: isHandRaised });
    },
    '/share': () => guest.webinar.ask({ wantsToShare: true }),
    '/chat': guest.webinar.write,
    '/ask': guest.webinar.question,
    '/react': guest.webinar.react,
  };
  terminal.on('line', (line) => {
    // `/chat hello all` becomes the command `/chat` and the words `hello all`.
    const [command = '', ...words] = line.trim().split(' ');
    // A line that starts with no known command goes to the backstage chat as it was typed,
    // including a mistyped command.
    const run = commands[command] ?? (() => guest.write(line));
    // An empty line gives an empty command and sends nothing. A failed command is only printed, so
    // the guest stays in.
    if (command) run(words.join(' ')).catch((error) => console.log((error as Error).message));
  });
  // With `once`, a second signal of the same kind is no longer caught here and has Node's default
  // effect.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, guest.leave);
};

/** `audience LINK [COUNT]`: brings this many listeners to a webinar. */
export const bringAudience = async (settings: Settings, [link = '', count = '60']: string[]): Promise<void> => {
  const { accounts } = openData(settings.dataFolder);
  const signIns = createSignIns(accounts);
  const userAddress = `http://${settings.host}:${settings.userPort}`;
  const listeners: Awaited<ReturnType<typeof joinAsListener>>[] = [];
  // Reads the list when it is called, so a signal during the joining reaches those who are in by
  // then.
  const leave = () => Promise.all(listeners.map((listener) => listener.leave()));
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, leave);
  // The listeners join one after another. A count that is not a number makes the comparison false
  // at once, so nobody joins.
  for (let number = 1; number <= Number(count); number += 1)
    try {
      const name = `Listener ${number}`;
      listeners.push(await joinAsListener({ accounts, signIns, link, userAddress, name }));
    } catch (error) {
      console.error(`Listener ${number} could not join: ${(error as Error).message}`);
      // The first failure ends the joining, and the listeners who are already in stay.
      break;
    }
  console.log(`${listeners.length} people have joined. Press Ctrl+C to let them leave.`);
  // Keeps the command running until every listener's stay is over. The library is shut down for
  // the whole process, so this has to come first.
  await Promise.all(listeners.map(({ stays }) => stays));
  cleanup();
};

/** `phone EMAIL`: goes live on the account's phone, which asks the account's computer to join. */
export const goLiveOnPhone = async (settings: Settings, [email = '']: string[]): Promise<void> => {
  const { accounts } = openData(settings.dataFolder);
  const account = accounts.findBy('email', email.toLowerCase());
  if (!account) {
    console.error(`There is no account for "${email}".`);
    process.exitCode = 1;
    return;
  }
  const { stdin } = process;
  const phone = await startPhoneLive({
    userAddress: `http://${settings.host}:${settings.userPort}`,
    accessToken: createSignIns(accounts).start(account).accessToken,
    say: (line) => console.log(line),
    onReceived: { onPacket: () => {}, onPictureLost: () => {} },
    onEnd: () => {
      // Reading keys keeps the process alive, so the input must be given up when the live ends.
      stdin.destroy();
      cleanup();
    },
  }).catch((error) => {
    console.error(`The phone could not go live: ${(error as Error).message}`);
    process.exitCode = 1;
  });
  if (!phone) return;

  console.log('Press M to mute the computer or give its sound back, and E to end the live.');
  let isMuted = false;
  // The flag turns over only after the phone has accepted the change. If the call fails, the next
  // M asks for the same thing again.
  const mute = async () => {
    await phone.setMuted(!isMuted);
    isMuted = !isMuted;
  };
  // Read each key at once, including Ctrl+C.
  if (stdin.isTTY) stdin.setRawMode(true);
  stdin.on('data', (keys) => {
    // One chunk of input can hold several keys, so each character is looked at by itself.
    for (const key of String(keys).toLowerCase()) {
      if (key === 'm') mute().catch((error) => console.log((error as Error).message));
      // In raw mode the terminal sends Ctrl+C as the character U+0003 and raises no SIGINT.
      if (key === 'e' || key === '\u0003') void phone.end();
    }
  });
  // Still needed for signals from other processes, and for Ctrl+C when the input is not a
  // terminal.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, phone.end);
};
