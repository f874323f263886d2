import type { MediaPacket } from './rtp';

export type Picture = {
  timestamp: number;
  isKey: boolean;
  /** H.264 units, each after a start code. */
  bytes: Buffer;
  /** The parameters that a decoder needs before its first picture; empty unless this is a key picture. */
  parameterSets: Buffer;
};

const START_CODE = Buffer.from([0, 0, 0, 1]);
const UNIT = { key: 5, sequenceParameters: 7, pictureParameters: 8, severalInOne: 24, fragment: 28 };

const typeOf = (unit: Buffer): number => (unit[0] ?? 0) & 0x1f;

const splitAggregate = (payload: Buffer): Buffer[] => {
  const units: Buffer[] = [];
  for (let at = 1; at + 2 <= payload.length; ) {
    const length = payload.readUInt16BE(at);
    units.push(payload.subarray(at + 2, at + 2 + length));
    at += 2 + length;
  }
  return units;
};

const withStartCodes = (units: readonly Buffer[]): Buffer => Buffer.concat(units.flatMap((unit) => [START_CODE, unit]));
const isParameterSet = (unit: Buffer): boolean =>
  [UNIT.sequenceParameters, UNIT.pictureParameters].includes(typeOf(unit));

type Given = { onPicture: (picture: Picture) => void; onUndecodable: () => void };

/** Assembles whole H.264 pictures. After a loss, it passes on nothing until the next key picture. */
export const createPictureAssembler = ({ onPicture, onUndecodable }: Given) => {
  let units: Buffer[] = [];
  let fragments: Buffer[] = [];
  let needsKey = true;

  const addFragment = (payload: Buffer) => {
    const [indicator = 0, header = 0] = payload;
    if (header & 0x80) fragments = [Buffer.from([(indicator & 0xe0) | (header & 0x1f)])];
    else if (fragments.length === 0) return;
    fragments.push(payload.subarray(2));
    if (!(header & 0x40)) return;
    units.push(Buffer.concat(fragments));
    fragments = [];
  };

  const finish = (timestamp: number) => {
    // Parameters come first, so a key picture without them has lost its beginning.
    const isKey = [UNIT.key, UNIT.sequenceParameters].every((type) => units.some((unit) => typeOf(unit) === type));
    const complete = units;
    units = [];
    if (complete.length === 0) return;
    if (needsKey && !isKey) {
      onUndecodable();
      return;
    }
    needsKey = false;
    const parameterSets = withStartCodes(isKey ? complete.filter(isParameterSet) : []);
    onPicture({ timestamp, isKey, bytes: withStartCodes(complete), parameterSets });
  };

  return {
    add: ({ payload, marker, timestamp }: MediaPacket) => {
      // A packet without payload is only padding.
      if (payload.length === 0) return;
      const type = typeOf(payload);
      if (type === UNIT.fragment) addFragment(payload);
      else if (type === UNIT.severalInOne) units.push(...splitAggregate(payload));
      else units.push(payload);
      if (marker) finish(timestamp);
    },
    lose: () => {
      units = [];
      fragments = [];
      needsKey = true;
      onUndecodable();
    },
  };
};
