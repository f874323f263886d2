/** How a member of the bridge is declared. The types of both sides come from these declarations. */

/** Every answered call resolves to this record; `ok` alone tells success from failure. */
export type Failure = {
  ok: false;
  /** A whole sentence that a page may show as it is. */
  message: string;
  /** The HTTP status behind the failure, 0 when no server answered. */
  status?: number;
  code?: string;
  reason?: string;
  /** The session is no longer valid. */
  authInvalid?: boolean;
  /** The calling page may not make this call; nothing was done. */
  unauthorized?: true;
  /** The call may be repeated: session and data were kept. */
  transient?: boolean;
  /** The feature is switched off on this computer. */
  disabled?: true;
  /** A file dialog was closed without choosing. */
  canceled?: true;
  /** The ticket is closed and accepts no more messages. */
  closed?: true;
  /** A sign-in or connection attempt was abandoned. */
  cancelled?: true;
};
export type Result<Fields = unknown> = ({ ok: true } & Fields) | Failure;

type Shape<Arguments extends unknown[], Request> = (...given: Arguments) => Request;

/** The host answers. */
export type Call<Arguments extends unknown[], Request, Answer> = {
  kind: 'call';
  channel?: string;
  shape?: Shape<Arguments, Request>;
  answer?: Answer;
};
/**
 * Sent in order and never answered, for things that happen many times a second. An acknowledged one resolves at once.
 */
export type Message<Arguments extends unknown[], Request, Given> = {
  kind: 'message';
  channel?: string;
  acknowledged: boolean;
  shape?: Shape<Arguments, Request>;
  given?: Given;
};
/** Pushed by the host to every listener. */
export type HostEvent<Payload, Heard extends unknown[]> = {
  kind: 'event';
  channel?: string;
  /** Turns the payload into what listeners get. Without it they get the payload as sent. */
  read?: (payload: unknown) => Heard;
  payload?: Payload;
};

type Given<Request> = [Request] extends [undefined] ? [] : [request: Request];

export const call = <Request = undefined, Answer = Result>(
  channel?: string,
): Call<Given<Request>, Request, Answer> => ({ kind: 'call', channel });

/** For a domain whose handlers do not exist yet. It names its request and answer later. */
export const openCall = (channel?: string): Call<[request?: unknown], unknown, Result<Record<string, unknown>>> => ({
  kind: 'call',
  channel,
});

export const shapedCall = <Arguments extends unknown[], Request, Answer = Result>(
  shape: Shape<Arguments, Request>,
  channel?: string,
): Call<Arguments, Request, Answer> => ({ kind: 'call', channel, shape });

/** Like `call`, for requests whose shape is typed where they are declared. */
export const shapedAnswer =
  <Answer>() =>
  <Arguments extends unknown[], Request>(shape: Shape<Arguments, Request>): Call<Arguments, Request, Answer> =>
    shapedCall(shape);

export const message = <Request = undefined>(channel?: string): Message<Given<Request>, Request, void> => ({
  kind: 'message',
  channel,
  acknowledged: false,
});

export const acknowledged = <Request = undefined>(
  channel?: string,
): Message<Given<Request>, Request, Promise<{ ok: true }>> => ({ kind: 'message', channel, acknowledged: true });

export const shapedMessage = <Arguments extends unknown[], Request>(
  shape: Shape<Arguments, Request>,
  channel?: string,
): Message<Arguments, Request, void> => ({ kind: 'message', channel, acknowledged: false, shape });

export const shapedAcknowledged = <Arguments extends unknown[], Request>(
  shape: Shape<Arguments, Request>,
  channel?: string,
): Message<Arguments, Request, Promise<{ ok: true }>> => ({ kind: 'message', channel, acknowledged: true, shape });

export const heardAs = <Heard extends unknown[]>(
  read: (payload: unknown) => Heard,
  channel?: string,
): HostEvent<unknown, Heard> => ({ kind: 'event', channel, read });

export const event = <Payload = undefined>(channel?: string): HostEvent<Payload, Given<Payload>> => ({
  kind: 'event',
  channel,
});

export type Member =
  Call<never[], unknown, unknown> | Message<never[], unknown, unknown> | HostEvent<unknown, unknown[]>;
export type Namespace = { domain: string; members: Record<string, Member> };

type Offered<Declared> =
  Declared extends Call<infer Arguments, infer _Request, infer Answer>
    ? (...given: Arguments) => Promise<Answer>
    : Declared extends Message<infer Arguments, infer _Request, infer Given>
      ? (...given: Arguments) => Given
      : Declared extends HostEvent<infer _Payload, infer Heard>
        ? (listener: (...heard: Heard) => void) => () => void
        : never;

/** The members of a declared namespace, as a page calls them. */
export type OfferedNamespace<Declared extends Namespace> = {
  readonly [Name in keyof Declared['members']]: Offered<Declared['members'][Name]>;
};

/** `createWebrtcOwnerIngest` of the domain "stream" gives "stream:create-webrtc-owner-ingest". */
export const channelOf = (domain: string, name: string, declared: { kind: string; channel?: string }): string => {
  if (declared.channel) return declared.channel;
  const action = declared.kind === 'event' ? name.replace(/^on/, '') : name;
  return `${domain}:${action.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`).replace(/^-/, '')}`;
};
