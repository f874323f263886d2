/*
 * Turns a failure to open a camera or microphone into something the operator can act on. Errors
 * are sorted by name into busy and refused ones, and a busy device gets a notice with advice that
 * fits its kind. The notice carries a retry action, by which it can be recognised later.
 */
import type { StudioNotice } from '../../runtime';

export type DeviceKind = 'camera' | 'microphone';

const PRO_AUDIO_WORDS = [
  'rme',
  'fireface',
  'babyface',
  'ucx',
  'madiface',
  'digiface',
  'uad',
  'universal audio',
  'apollo',
  'volt',
  'focusrite',
  'scarlett',
  'clarett',
  'motu',
  'antelope',
  'audient',
  'id\\d+',
  'ssl',
  'solid state logic',
  'steinberg',
  'ur\\d+',
  'presonus',
  'quantum',
  'behringer',
  'umc\\d+',
  'zoom uac',
  'tascam',
  'roland',
  'rubix',
  'arturia',
  'audiofuse',
  'minifuse',
  'ik multimedia',
  'lynx',
  'prism',
  'apogee',
  'asio',
];
/**
 * The word boundaries keep short words from matching inside longer ones: `uad` does not match
 * "Quad", while `id\d+` matches "iD14".
 */
const PRO_AUDIO_INTERFACE = new RegExp(`\\b(${PRO_AUDIO_WORDS.join('|')})\\b`, 'i');
const PRO_AUDIO_ADVICE =
  ' If it is an audio interface, also close every program that uses it exclusively, and set it to 48 kHz.';
/** A camera also counts as busy if its USB port cannot carry one more picture. */
const USB_PORT_ADVICE = ' If no other program uses it, plug it into another USB port.';

const isProAudioInterface = (label: string): boolean => PRO_AUDIO_INTERFACE.test(label);

const joinProgramNames = (names: readonly string[]): string => {
  // `filter` makes a new array, so `pop` leaves the caller's list alone. The names A, an empty
  // one, B and C give "A, B and C"; no names give "another program".
  const named = names.filter(Boolean);
  const last = named.pop() ?? 'another program';
  return named.length > 0 ? `${named.join(', ')} and ${last}` : last;
};

export const deviceBusyNotice = (kind: DeviceKind, names: readonly string[], label: string): StudioNotice => {
  const audioAdvice = isProAudioInterface(label) ? PRO_AUDIO_ADVICE : '';
  // A camera gets the USB advice whatever its label says. A microphone gets advice only if its
  // label looks like an audio interface.
  const advice = kind === 'camera' ? USB_PORT_ADVICE : audioAdvice;
  return {
    title: kind === 'camera' ? 'Camera is busy' : 'Microphone is busy',
    text: `Your ${kind} is being used by ${joinProgramNames(names)}. Close it there, or choose another ${kind} in that program. Studio opens yours as soon as it is free.${advice}`,
    acceptText: 'Try again',
    action: { kind: 'retry-device', device: kind },
  };
};

export const isRetryDeviceNotice = (notice: StudioNotice, kind: DeviceKind): boolean =>
  notice?.action?.kind === 'retry-device' && notice.action.device === kind;

/**
 * A `DOMException` also passes as an `Error`. Anything else that was thrown, such as a string, has
 * no name here and gives false.
 */
const hasName = (error: unknown, names: readonly string[]): boolean =>
  error instanceof Error && names.includes(error.name);

export const isDeviceBusyError = (error: unknown): boolean =>
  hasName(error, ['NotReadableError', 'AbortError', 'TrackStartError']);

export const isDeviceRefusedError = (error: unknown): boolean => hasName(error, ['NotAllowedError', 'SecurityError']);
