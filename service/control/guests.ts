/*
 * Runs guests inside the service's process, so that tests can let them join, act and leave through
 * routes. A guest signs in and joins by its link, and is then found by its contribution id, which
 * the first answer returns. What it says and receives is gathered beside it, for the state and the
 * recording that a test asks for later.
 */
import { signInGuest } from '../guests/account';
import { type Guest, joinAsGuest } from '../guests/guest';
import type { Switches } from '../guests/guestMedia';
import { createRecording } from '../guests/recording';
import { asNumber, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Call, Reply, type Routes } from '../http/routes';
import type { UserServices } from '../userApi/services';

/** @internal Settings of a guest in a test. The name decides the color and the tone if they are missing. */
export type GivenGuest = { name?: string /** As "#2d5f8b". */; color?: string; toneHz?: number } & Partial<Switches>;
/** @internal Actions of a guest in the room of a webinar. */
export type RoomActs = {
  /** Spoken in place of the tone. */
  speech?: string;
  /**
   * Both `true` and `false` are passed on; a missing value leaves the hand as it is.
   */
  handRaised?: boolean;
  wantsToShare?: true;
  chat?: string;
  question?: string;
  reaction?: string;
};
export type GuestState = ReturnType<Guest['state']> & { /** The lines that a terminal would show. */ said: string[] };

const SWITCHES = ['hasCamera', 'hasMicrophone', 'isPortrait', 'isMirrored'] as const;

/**
 * Keeps only real booleans, so a switch that is missing or malformed stays untouched: `hasCamera:
 * false` with `isPortrait: "yes"` gives just `hasCamera: false`.
 */
const readSwitches = (given: Fields): Partial<Switches> =>
  Object.fromEntries(SWITCHES.flatMap((name) => (typeof given[name] === 'boolean' ? [[name, given[name]]] : [])));

/** Lets tests start and steer guests. */
export const createGuestControl = () => {
  // Guests stay in the map after they leave, so that their state and recording can still be asked
  // for.
  const guests = new Map<string, { guest: Guest; said: string[]; recording: ReturnType<typeof createRecording> }>();

  const join = async ({ accounts, signIns }: UserServices, body: Fields) => {
    const name = asText(body.name) || 'Guest';
    const said: string[] = [];
    // Made before joining, because its methods are handed over as the receivers of packets.
    const recording = createRecording();
    const toneHz = asNumber(body.toneHz);
    // `#2d5f8b` becomes `0x2d5f8b` below. Any other form gives `undefined`, and the color is then
    // left out.
    const color = asText(body.color).match(/^#([0-9a-f]{6})$/i)?.[1];
    const guest = await joinAsGuest({
      name,
      link: asText(body.link),
      userAddress: '',
      accessToken: await signInGuest(accounts, signIns, name),
      ...(toneHz && { toneHz }),
      ...(color && { color: `0x${color}` }),
      ...readSwitches(body),
      say: (line) => said.push(line),
      onReceived: { onPacket: recording.add, onPictureLost: recording.losePicture },
      onEnd: () => {},
    }).catch((error) => {
      // Every failure to join becomes a 409 with the original message, for the test to read.
      throw new Refusal(409, (error as Error).message);
    });
    // Reached only after a successful join, so a guest that failed leaves no entry.
    guests.set(guest.contributionId, { guest, said, recording });
    return { id: guest.contributionId };
  };

  const find = ({ params }: Call) => {
    const found = guests.get(params.id ?? '');
    if (!found) throw new Refusal(404, 'There is no such guest.');
    return found;
  };

  return {
    createRoutes: (services: UserServices): Routes => ({
      'POST guests': ({ body }) => join(services, body),
      'GET guests/:id': (call) => {
        const { guest, said } = find(call);
        return { ...guest.state(), said } satisfies GuestState;
      },
      'POST guests/:id': async (call) => {
        const { guest } = find(call);
        // One call can ask for several acts. They run one after another in the order below, and
        // the first that fails keeps the later ones from happening.
        const { isPresent, message, speech, handRaised, wantsToShare, chat, question, reaction } = call.body;
        const switches = readSwitches(call.body);
        if (Object.keys(switches).length > 0) await guest.change(switches);
        if (message) await guest.write(asText(message));
        if (speech) await guest.speak(asText(speech));
        if (typeof handRaised === 'boolean') await guest.webinar.ask({ handRaised });
        if (wantsToShare === true) await guest.webinar.ask({ wantsToShare });
        if (chat) await guest.webinar.write(asText(chat));
        if (question) await guest.webinar.question(asText(question));
        if (reaction) await guest.webinar.react(asText(reaction));
        // Comes last, so that a guest who is to vanish has done everything else before.
        if (typeof isPresent === 'boolean') await (isPresent ? guest.comeBack() : guest.vanish());
        return guest.state();
      },
      'DELETE guests/:id': (call) => find(call).guest.leave(),
      'GET guests/:id/recording': (call) =>
        new Reply(200, find(call).recording.read(), { 'content-type': 'video/x-matroska' }),
    }),
    // Goes through every guest that ever joined, including those that a DELETE has already sent
    // away.
    dispose: (): Promise<unknown> => Promise.all([...guests.values()].map(({ guest }) => guest.leave())),
  };
};
