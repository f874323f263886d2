/*
 * Joins a production through the HTTP API, publishes picture and sound, and then lives on
 * heartbeats. Each answer is compared with the previous one, and the differences become lines for
 * the user, changed switches or reopened connections. The socket only gives the cue for an early
 * heartbeat or for fetching messages. Opening connections, heartbeats, speaking, vanishing and
 * leaving go through one queue, so that two of them do not work on the media at once. `switches`
 * is shared: the media reads it through a function, and the heartbeat reports it.
 */
import { randomUUID } from 'node:crypto';
import { io } from 'socket.io-client';
import { asFields, asList, asText, type Fields } from '../http/fields';
import type { Listeners } from '../media/incoming';
import { createApi, RefusedCall } from './api';
import { createArrivals } from './arrivals';
import { createGuestMedia, type Looks, type Switches } from './guestMedia';
import { readInviteLink } from './inviteLink';
import type { Voice } from './sources';

const HEARTBEAT_EVERY_MS = 2000;
const COLORS = ['0x2d5f8b', '0x8b3a2d', '0x2f7a4d', '0x6b3f8b', '0x8b6f1e', '0x1e7a80'];
/** No frequency is a multiple of another, so they can be told apart in a mix. */
const TONES_HZ = [440, 523, 622, 740, 587, 698];

const SOMETHING_TO_SAY =
  'I have thought about what you said, and I would like to add something. We should ask the people who use it every day. They know best what is missing.';
const VOICES: Voice[] = ['slt', 'rms', 'awb', 'kal16'];

/** The same name always has the same color, tone and voice. */
const looksOf = (name: string): Looks => {
  // For "Al": 7 * 31 + 65 = 282, then 282 * 31 + 108 = 8850. 8850 % 6 = 0 picks the first color
  // and 440 Hz, and 8850 % 4 = 2 picks `awb`.
  const sum = [...name].reduce((before, letter) => before * 31 + letter.charCodeAt(0), 7);
  // One index serves colors and tones, so both lists need the same length.
  const number = sum % COLORS.length;
  const voice = VOICES[sum % VOICES.length] ?? 'slt';
  return { name, color: COLORS[number] ?? 'gray', toneHz: TONES_HZ[number] ?? 440, voice };
};

type GuestOptions = Partial<Pick<Looks, 'color' | 'toneHz'> & Switches> & {
  /** The host's invite: an address that holds its code, or the code alone. */
  link: string;
  /** The address of the service, if the link does not hold it. */
  userAddress: string;
  accessToken: string;
  name: string;
  say: (line: string) => void;
  onReceived: Pick<Listeners, 'onPacket' | 'onPictureLost'>;
  onEnd: () => void;
};

/** Joins by an invite like any guest: through the public API, with picture and sound. */
export const joinAsGuest = async (options: GuestOptions) => {
  const { name, accessToken, say } = options;
  const { color = looksOf(name).color, toneHz = looksOf(name).toneHz } = options;
  const { hasCamera = true, hasMicrophone = true, isPortrait = false, isMirrored = false } = options;
  const { address, code } = readInviteLink(options.link, options.userAddress);
  // Replaced as a whole and not changed in place, so an earlier reference still holds the old
  // values for a comparison.
  let switches: Switches = { hasCamera, hasMicrophone, isPortrait, isMirrored };
  /** The connections must be opened again. */
  let isCutOff = false;
  let hasToldTrouble = false;
  const api = createApi(address, accessToken, () => {
    isCutOff = true;
  });

  const joined = await api('POST', 'productions/contributions/join', {
    inviteCode: code,
    sourceType: 'camera',
    label: name,
    deviceId: `guest-${randomUUID()}`,
    client: 'terminal',
  });
  const { webinarRole, id } = asFields(joined.contribution);
  const contributionId = asText(id);
  // An audience joins without camera and microphone.
  if (webinarRole === 'attendee') switches = { ...switches, hasCamera: false, hasMicrophone: false };
  const own = `productions/contributions/${contributionId}`;
  const media = createGuestMedia({
    ...looksOf(name),
    color,
    toneHz,
    ingest: asFields(joined.ingest),
    // A function, because a reference passed once would go stale with the first change.
    switches: () => switches,
    onReceived: options.onReceived,
  });

  /** The host's decisions that this guest has been told. */
  let known: Fields = {};
  // May become true again through `comeBack`, whereas `hasEnded` is final.
  let isPresent = true;
  let hasEnded = false;
  let nextHeartbeat: NodeJS.Timeout | undefined;
  /** Runs steps one after another: somebody may press twice while a connection opens. */
  let work: Promise<unknown> = Promise.resolve();
  const afterwards = <Result>(step: () => Promise<Result>): Promise<Result> => {
    // A step must not await another call of `afterwards`: that one would wait for the step itself,
    // and neither would finish.
    const done = work.then(step);
    // The caller still gets the failure through `done`; the queue itself swallows it, or later
    // steps would not run.
    work = done.catch(() => {});
    return done;
  };

  const watch = setInterval(createArrivals('the show', media.receives, say), 500);

  // Leaves the watch and the socket running, because a guest who vanished may come back.
  const release = () => {
    isPresent = false;
    clearTimeout(nextHeartbeat);
    media.release();
  };
  // Must not run before `events` exists further down. The first reason wins; later calls do
  // nothing.
  const end = (reason: string) => {
    if (hasEnded) return;
    hasEnded = true;
    release();
    clearInterval(watch);
    events.disconnect();
    say(reason);
    options.onEnd();
  };

  // The fallbacks stand for the state before the first answer, so that a first tally of `idle`,
  // for example, is not announced as news.
  const sayDecisions = (next: Fields) => {
    if (next.admissionStatus !== known.admissionStatus)
      say(next.admissionStatus === 'approved' ? 'The host has let you in.' : 'You are waiting for the host.');
    if (next.tallyState !== (known.tallyState ?? 'idle')) say(`Tally: ${next.tallyState}`);
    if (next.hostMicMuted !== (known.hostMicMuted ?? false))
      say(next.hostMicMuted ? 'The host is muted.' : 'The host can be heard again.');
    if (next.webinarRole !== (known.webinarRole ?? webinarRole))
      say(next.webinarRole === 'attendee' ? 'You are back in the audience.' : 'The host has brought you on stage.');
    if (next.talking && next.talking !== known.talking) say(`${next.talking} is talking.`);
    const before = asFields(known.controls);
    const now = asFields(next.controls);
    for (const [field, what] of [
      ['audioMuted', 'microphone'],
      ['videoMuted', 'camera'],
    ] as const)
      if (now[field] !== (before[field] ?? false))
        say(now[field] ? `The host has turned your ${what} off.` : `The host has turned your ${what} on again.`);
  };

  /** Follows the host, who may close this guest's microphone, or ask for microphone and camera. */
  const follow = async (next: Fields): Promise<void> => {
    // The order matters, as later lines win: a closed microphone first, then a new role, then the
    // host's requests.
    const before = switches;
    // A request counts when its value differs from the one in the previous answer, so a text or
    // number that stays there is followed once.
    const asks = (what: string) => asFields(next.asked)[what] !== asFields(known.asked)[what];
    const isOnStage = next.webinarRole !== 'attendee';
    const hasRole = next.webinarRole !== (known.webinarRole ?? webinarRole);
    if (next.micOpen === false && switches.hasMicrophone) {
      switches = { ...switches, hasMicrophone: false };
      say('The host has closed your microphone.');
    }
    if (hasRole) switches = { ...switches, hasCamera: isOnStage, hasMicrophone: isOnStage };
    if (asks('microphone')) switches = { ...switches, hasMicrophone: true };
    if (asks('camera')) switches = { ...switches, hasCamera: true };
    // Only the picture needs a restart, since the microphone's switch is read with each packet.
    // This already runs inside a queued step, so it calls the media directly.
    if (before.hasCamera !== switches.hasCamera) await media.startPicture();
  };

  const beat = async () => {
    // Reports the switches as they are before this answer is followed; what `follow` changes
    // reaches the service with the next heartbeat.
    const { contribution, production } = await api('POST', `${own}/heartbeat`, {
      status: switches.hasMicrophone ? 'vero' : 'muted',
      videoMuted: !switches.hasCamera,
      mirrored: switches.isMirrored,
    });
    const { hostMicMuted, webinar } = asFields(production);
    // Puts fields of the production beside those of the contribution, so that one record can be
    // compared with `known`.
    const next: Fields = { ...asFields(contribution), hostMicMuted, talking: asFields(webinar).talking };
    if (next.endedReason === 'host-gone') return end('The host has gone.');
    if (next.endedReason) return end('You were away for too long.');
    // Keeps a mark that was set elsewhere, and adds the case that the media server has fallen
    // silent.
    isCutOff ||= !media.isPublished();
    if (isCutOff) await media.publish();
    // An attendee whose microphone is open listens like a speaker, and so does not hear their own
    // voice.
    const isInAudience = ({ webinarRole: role, micOpen }: Fields) => role === 'attendee' && micOpen !== true;
    // True on the first approved answer, because `known` is still empty, after a cut, and when
    // moving between audience and stage. Otherwise the open connections stay untouched.
    const isNewInside = known.admissionStatus !== 'approved' || isCutOff || isInAudience(known) !== isInAudience(next);
    if (next.admissionStatus === 'approved' && isNewInside) await media.listen(isInAudience(next));
    isCutOff = false;
    hasToldTrouble = false;
    sayDecisions(next);
    if (next.webinarRole) await follow(next);
    // Comes last: if a step above fails, the next heartbeat compares with the old answer again and
    // repeats what was missed.
    known = next;
  };
  /** Reports now, then every two seconds. */
  const report = (): Promise<void> =>
    afterwards(async () => {
      // An early report replaces the scheduled one. Without this, each change in the room would
      // start a further chain of heartbeats.
      clearTimeout(nextHeartbeat);
      if (!isPresent) return;
      await beat().catch((error) => {
        // Status 403 is final. After any other error, the next heartbeat publishes and listens
        // anew, and the trouble is told once until a heartbeat gets through.
        if (error instanceof RefusedCall && error.status === 403) return end(error.message);
        if (!hasToldTrouble) say(`The connection is broken and will be tried again: ${(error as Error).message}`);
        isCutOff = true;
        hasToldTrouble = true;
      });
      // Set after the work is done, so the pause is two seconds plus the time of the heartbeat. An
      // ended or vanished guest gets no further one.
      if (isPresent) nextHeartbeat = setTimeout(report, HEARTBEAT_EVERY_MS);
    });

  const readMessages = new Set<string>();
  const { userId } = asFields(joined.contribution);
  // Says each message once, by its id. The guest's own messages are remembered too, but not said.
  const sayNew = async (path: string): Promise<readonly Fields[]> => {
    const messages = asList((await api('GET', `${own}/${path}`)).messages);
    for (const { id: messageId, body, sender } of messages) {
      const { userId: from, name: author } = asFields(sender);
      if (from !== userId && !readMessages.has(asText(messageId))) say(`${author}: ${body}`);
      readMessages.add(asText(messageId));
    }
    return messages;
  };
  /** The newest messages that have been read, of the room and of the destinations. */
  const newest = { after: '', afterComment: '' };
  let isReadingChat = false;
  let hasNewChat = false;
  /** One request at a time: in a full room everybody reads each message. */
  const readChat = async () => {
    // Changes during a request only set this mark: ten of them lead to one more request, not ten.
    hasNewChat = true;
    if (isReadingChat) return;
    isReadingChat = true;
    while (hasNewChat) {
      hasNewChat = false;
      // A failure counts as no messages, so `newest` stays and the next change asks from the same
      // place.
      const messages = await sayNew(`webinar/chat?${new URLSearchParams(newest)}`).catch(() => []);
      for (const { id: messageId, sender } of messages)
        newest[asFields(sender).role === 'viewer' ? 'afterComment' : 'after'] = asText(messageId);
    }
    isReadingChat = false;
  };

  const auth = { token: accessToken, client: 'terminal' };
  // `forceNew` gives this guest a connection of its own, not one shared with other sockets of the
  // process.
  const events = io(`${address}/rooms`, { transports: ['websocket'], forceNew: true, auth });
  // Fires after each reconnection as well, so the guest enters the room again.
  events.on('connect', () => events.emit('join', { contributionId }, () => {}));
  events.on('changed', ({ kind }) => {
    if (kind === 'backstage') sayNew('backstage/messages').catch(() => {});
    else if (kind === 'chat') void readChat();
    else if (kind === 'room') report();
  });

  // Unlike a later cut, a failure of the first publication is final: the guest ends, and the
  // caller's promise rejects.
  await afterwards(media.publish).catch((error) => {
    end('The media server did not accept the picture.');
    throw error;
  });
  // Does not reject when the heartbeat fails, so the returned guest may still be without an
  // answer, or have ended already.
  await report();

  return {
    contributionId,
    state: () => ({
      ...switches,
      admissionStatus: known.admissionStatus,
      webinarRole: known.webinarRole,
      tallyState: known.tallyState,
      controls: known.controls,
      hears: media.receives('sound'),
      sees: media.receives('picture'),
      hasEnded,
    }),
    // Only the camera and the orientation need a new picture. `change({ hasMicrophone: false })`,
    // for example, just reports `muted`. A vanished guest gets the new picture when coming back.
    change: async (given: Partial<Switches>): Promise<void> => {
      const before = switches;
      switches = { ...switches, ...given };
      const isNewPicture = before.hasCamera !== switches.hasCamera || before.isPortrait !== switches.isPortrait;
      if (isNewPicture && isPresent) await afterwards(media.startPicture);
      await report();
    },
    /** Speaks aloud, in place of the tone. */
    speak: (words: string): Promise<void> =>
      afterwards(async () => {
        if (isPresent) await media.speak(words || SOMETHING_TO_SAY);
      }),
    write: async (body: string): Promise<void> => {
      await api('POST', `${own}/backstage/messages`, { body });
    },
    /** Actions in the room of a webinar. */
    webinar: {
      // These requests skip the queue, so they need not wait for a connection that is opening, and
      // a refusal reaches the caller.
      ask: (request: { handRaised: boolean } | { wantsToShare: true }) => api('PATCH', `${own}/webinar`, request),
      write: (body: string) => api('POST', `${own}/webinar/chat`, { body }),
      question: (body: string) => api('POST', `${own}/webinar/questions`, { body }),
      react: (reaction: string) => api('POST', `${own}/webinar/reactions`, { reaction }),
    },
    /** Disappears without telling anybody, like a phone that loses its network. */
    vanish: (): Promise<void> => afterwards(async () => release()),
    comeBack: async (): Promise<void> => {
      if (hasEnded || isPresent) return;
      isPresent = true;
      // Vanishing broke off the connections, so the next heartbeat must publish and listen again.
      isCutOff = true;
      await report();
    },
    leave: (): Promise<void> =>
      afterwards(async () => {
        if (hasEnded) return;
        // Ends here first, so the guest is gone even if the request fails.
        end('You have left.');
        await api('POST', `${own}/disconnect`).catch(() => {});
      }),
  };
};
export type Guest = Awaited<ReturnType<typeof joinAsGuest>>;
