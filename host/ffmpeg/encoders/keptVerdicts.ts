import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { release } from 'node:os';
import { basename, join } from 'node:path';
import { fieldsOf, isRecord } from '../../../bridge/reading';
import { writeFileAtomically } from '../../files/writing';
import { PIXEL_VARIANTS, type PixelVariant } from './testArguments';
import type { EncoderReport } from './testEncoder';

/** Grows when the tests ask for more than before: what has passed the old ones is tested again. */
const TESTS_EDITION = 3;
const CARDS = '/sys/class/drm';

/** A verdict holds for as long as none of this changes. */
export type Identity = { ffmpegVersion: string; gpu: string; driverVersion: string };

const read = (file: string): string | undefined => {
  try {
    return readFileSync(file, 'utf8').trim();
  } catch {
    return undefined;
  }
};
const cardsIn = (folder: string): string[] => {
  try {
    return readdirSync(folder).filter((name) => /^card\d+$/.test(name));
  } catch {
    return [];
  }
};

/** Most drivers come with the kernel and have its version; NVIDIA's has one of its own. */
export const readCards = (folder = CARDS): Omit<Identity, 'ffmpegVersion'> => {
  const cards = cardsIn(folder).map((card) => {
    const device = join(folder, card, 'device');
    let driver = '';
    try {
      driver = basename(readlinkSync(join(device, 'driver')));
    } catch {
      // A card that no driver has taken.
    }
    const version = driver && read(`/sys/module/${driver}/version`);
    return {
      name: `${read(join(device, 'vendor')) ?? '?'}:${read(join(device, 'device')) ?? '?'}`,
      driver: `${driver}-${version || release()}`,
    };
  });
  return {
    gpu: cards.map(({ name }) => name).join('+') || 'none',
    driverVersion: cards.map(({ driver }) => driver).join('+') || release(),
  };
};

const clean = (value: string): string => value.trim().replace(/\s+/g, '_').replaceAll('|', '/') || 'unknown';
const keyOf = (encoder: string, { gpu, driverVersion, ffmpegVersion }: Identity): string =>
  `${encoder}|gpu=${clean(gpu)}|drv=${clean(driverVersion)}|ff=${clean(ffmpegVersion)}|vc=${TESTS_EDITION}|mjpeg`;

/** What has passed is not tested again. What has failed is, quietly: its driver may have come in the meantime. */
export const createKeptVerdicts = (file: string) => {
  const readAll = () => {
    try {
      return fieldsOf(JSON.parse(readFileSync(file, 'utf8')));
    } catch {
      return {};
    }
  };
  return {
    read: (encoder: string, identity: Identity): { passed?: PixelVariant | undefined } | undefined => {
      const entry = fieldsOf(readAll().entries)[keyOf(encoder, identity)];
      if (!isRecord(entry)) return undefined;
      const passed = PIXEL_VARIANTS[encoder]?.find(({ label }) => label === entry.variant);
      return { passed: entry.ok === true ? passed : undefined };
    },
    keep: (encoder: string, identity: Identity, { variant, speed }: Pick<EncoderReport, 'variant' | 'speed'>): void => {
      const known = readAll();
      const { label, ...pixel } = variant ?? {};
      const passed = variant ? { variant: label, pixel, speed } : {};
      const entry = { encoder, ok: variant !== undefined, ...passed, verifiedAt: 0, ...identity };
      const entries = { ...fieldsOf(known.entries), [keyOf(encoder, identity)]: entry };
      writeFileAtomically(file, JSON.stringify({ version: 1, ...known, entries }, null, 2));
    },
  };
};
