/*
 * Feeds hand-made H.264 packets to the picture assembler and compares the pictures that come out.
 * The callbacks fill two arrays while `add` and `lose` run, so a test can read the results right
 * after its last packet. Units are compared as hex, cut apart at their start codes.
 */
import { expect, test } from 'vitest';
import { createPictureAssembler, type Picture } from './pictures';

const SETS = [Buffer.from([0x67, 1, 2]), Buffer.from([0x68, 3])] as const;
/**
 * Puts a two-byte length before a unit, as inside an aggregate: 67 01 02 becomes 00 03 67 01 02.
 * The high byte is fixed at 0, so a unit must stay shorter than 256 bytes.
 */
const withLength = (unit: Buffer) => Buffer.concat([Buffer.from([0, unit.length]), unit]);
const unitsIn = ({ bytes }: Picture) => bytes.toString('hex').split('00000001').slice(1);

const assemble = () => {
  const pictures: Picture[] = [];
  const asked: string[] = [];
  const assembler = createPictureAssembler({
    onPicture: (picture) => pictures.push(picture),
    onUndecodable: () => asked.push('key'),
  });
  const add = (timestamp: number, marker: boolean, ...payload: number[]) =>
    assembler.add({ sequenceNumber: 0, timestamp, marker, payload: Buffer.from(payload) });
  return { pictures, asked, add, lose: assembler.lose };
};

test('a key picture is assembled from its parts, with the parameters that a decoder needs', () => {
  const { pictures, add } = assemble();
  add(90, false, 0x78, ...withLength(SETS[0]), ...withLength(SETS[1]));
  // Three fragments of one unit of type 5.
  add(90, false, 0x7c, 0x85, 0xaa);
  add(90, false, 0x7c, 0x05, 0xbb);
  // Without a payload there is no type to read, and the fragments gathered so far must survive
  // this packet.
  add(90, false);
  // Bit 0x40 in 0x45 ends the unit and joins its fragments, before the marker finishes the
  // picture.
  add(90, true, 0x7c, 0x45, 0xcc);
  add(180, true, 0x41, 0xdd);
  expect(pictures.map(({ timestamp, isKey }) => ({ timestamp, isKey }))).toEqual([
    { timestamp: 90, isKey: true },
    { timestamp: 180, isKey: false },
  ]);
  // 0x65 was never sent: it is built from 0x7c & 0xe0 = 0x60 and 0x85 & 0x1f = 5.
  expect(pictures.map(unitsIn)).toEqual([['670102', '6803', '65aabbcc'], ['41dd']]);
  expect(pictures[0]?.parameterSets.toString('hex')).toBe('00000001670102000000016803');
});

test('after a loss nothing is passed on until a whole key picture, which is requested', () => {
  const { pictures, asked, add, lose } = assemble();
  const addKey = (timestamp: number) => {
    add(timestamp, false, 0x78, ...withLength(SETS[0]), ...withLength(SETS[1]));
    add(timestamp, true, 0x65, timestamp);
  };
  addKey(1);
  add(2, false, 0x7c, 0x81, 2);
  // This drops the open fragment, so the end fragment that follows has no start and is ignored.
  lose();
  // The rest of the broken picture; its content looks like the start of a key picture.
  add(2, true, 0x7c, 0x41, 0x65);
  add(3, true, 0x41, 3);
  // Only the last part of a key picture.
  add(4, true, 0x65, 4);
  addKey(5);
  add(6, true, 0x41, 6);
  expect(pictures.map(({ timestamp }) => timestamp)).toEqual([1, 5, 6]);
  expect(asked.length).toBeGreaterThan(0);
});
