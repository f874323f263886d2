import { broadcastPart } from './broadcast';
import { capturePart } from './capture';
import { chatPart } from './chat';
import { destinationsPart } from './destinations';
import { guestsPart } from './guests';
import { programPart } from './program';
import { recordingPart } from './recording';
import { remotePart } from './remote';
import { initialState, runtimePart, type StateParts, type StudioState, type StudioUser } from './runtime';
import { scenesPart } from './scenes';
import { soundPart } from './sound';
import { watermarkPart } from './watermark';

/** The saved production has its fields in this order. */
const parts = [
  runtimePart,
  scenesPart,
  capturePart,
  remotePart,
  soundPart,
  guestsPart,
  programPart,
  destinationsPart,
  chatPart,
  broadcastPart,
  recordingPart,
  watermarkPart,
];

type FieldsOf<Part> = Part extends { initial: (user: null) => infer Fields } ? keyof Fields : never;
type Whole<Missing> = [Missing] extends [never] ? StateParts : { missing: Missing };

/** The compiler reports an error here if an area adds to the state but is missing above. `missing` names its fields. */
export const stateParts: Whole<Exclude<keyof StudioState, FieldsOf<(typeof parts)[number]>>> = parts;

export const createDefaultStudioState = (user: StudioUser | null): StudioState => initialState(stateParts, user);
