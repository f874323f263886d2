/*
 * Opens a production for a phone, invites the account's own computer, and then keeps a media
 * connection to that computer for as long as the live runs. A loop asks the service who is there,
 * replaces a connection that is stuck or belongs to another contribution, and reports what
 * arrives. Packets pass through to the caller, and their arrival times tell the loop whether sound
 * and picture still flow.
 */
import { createApi } from '../guests/api';
import { createArrivals } from '../guests/arrivals';
import { type Connection, receiveFrom } from '../guests/connections';
import { asFields, asList, asText, type Fields } from '../http/fields';
import type { Listeners } from '../media/incoming';
import type { Kind } from '../media/peers';

const LOOK_EVERY_MS = 1000;
/** After a longer pause, the stream counts as stopped. */
const FLOWS_FOR_MS = 1500;
/** A new connection may take this long before the first data arrives. */
const ARRIVES_WITHIN_MS = 5000;

type Given = {
  userAddress: string;
  /** The token of the phone's account. */
  accessToken: string;
  say: (line: string) => void;
  onReceived: Pick<Listeners, 'onPacket' | 'onPictureLost'>;
  onEnd: () => void;
};

/** The phone of an account. It is live, and wants the picture of the account's own computer. */
export const startPhoneLive = async ({ userAddress, accessToken, say, onReceived, onEnd }: Given) => {
  const api = createApi(userAddress, accessToken, () => {});
  const opened = await api('POST', 'productions', { title: 'Live from my phone', device: 'phone' });
  const production = `productions/${asText(asFields(opened.production).id)}`;
  await api('POST', `${production}/invites`, { ownComputer: true, autoApprove: true });
  say('Your phone is live, and asks the computer to join.');

  const receivedAt = new Map<Kind, number>();
  // A kind that has never arrived counts as last seen at -1500, so the difference is at least 1500
  // and the result is false. With 0 instead, it would seem to flow during the first 1.5 seconds of
  // the process.
  const receives = (kind: Kind): boolean => performance.now() - (receivedAt.get(kind) ?? -FLOWS_FOR_MS) < FLOWS_FOR_MS;
  const sayWhatArrives = createArrivals('the computer', receives, say);
  let connection: (Connection & { of: string; openedAt: number }) | undefined;
  let hasEnded = false;
  let nextLook: NodeJS.Timeout | undefined;

  const hangUp = () => {
    connection?.breakOff();
    connection = undefined;
  };
  const receive = async (computer: Fields) => {
    const { whepPreviewUrl, authorization } = asFields(computer.preview);
    const address = { url: asText(whepPreviewUrl), token: asText(asFields(authorization).token) };
    const opened = await receiveFrom(address, {
      ...onReceived,
      // Has to come after the spread, because it replaces the caller's onPacket with one that
      // notes the time first and then calls it.
      onPacket: (kind, packet) => {
        receivedAt.set(kind, performance.now());
        onReceived.onPacket(kind, packet);
      },
      onReport: () => {},
    });
    connection = { ...opened, of: asText(computer.id), openedAt: performance.now() };
  };
  const findComputer = async (): Promise<Fields | undefined> =>
    asList((await api('GET', `${production}/contributions`)).contributions).find(
      ({ status }) => status === 'vero' || status === 'muted',
    );
  const look = async () => {
    const computer = await findComputer();
    // Only sound decides this. A connection that is 6 seconds old and had its last sound 2 seconds
    // ago is dropped, even if the picture still flows, and the same look opens a new one.
    const isStuck = connection && !receives('sound') && performance.now() - connection.openedAt > ARRIVES_WITHIN_MS;
    // With neither a connection nor a computer, both sides are undefined and nothing happens. A
    // computer that left or came back under a new id ends the old connection.
    if (isStuck || connection?.of !== computer?.id) hangUp();
    if (computer && !connection && !hasEnded) await receive(computer);
    sayWhatArrives();
    // Waits for the picture before it puts the computer on program. If the request fails, the next
    // look sends it again, until the service reports "program".
    if (computer && receives('picture') && computer.tallyState !== 'program')
      await api('PATCH', `${production}/contributions/${computer.id}/tally`, { tallyState: 'program' });
  };
  const lookOn = async () => {
    // The service may only be away for a moment, so keep asking.
    await look().catch(() => {});
    // The timer is set only after a look has settled, so two looks never overlap. A look that is
    // still running when the live ends must not set another timer, since clearTimeout has already
    // run.
    if (!hasEnded) nextLook = setTimeout(lookOn, LOOK_EVERY_MS);
  };
  void lookOn();

  return {
    setMuted: async (audioMuted: boolean): Promise<void> => {
      const computer = await findComputer();
      if (!computer) throw new Error('The computer is not here yet.');
      await api('PATCH', `${production}/contributions/${computer.id}/controls`, { audioMuted });
      say(audioMuted ? 'The computer is muted.' : 'The computer has its sound again.');
    },
    end: async (): Promise<void> => {
      if (hasEnded) return;
      // Set before the first await, so a second call returns at once and onEnd runs only once.
      hasEnded = true;
      clearTimeout(nextLook);
      hangUp();
      await api('POST', `${production}/end`).catch(() => {});
      say('Your live on the phone has ended.');
      onEnd();
    },
  };
};
export type PhoneLive = Awaited<ReturnType<typeof startPhoneLive>>;
