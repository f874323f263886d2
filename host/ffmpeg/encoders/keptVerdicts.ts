import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { release } from 'node:os';
import { basename, join } from 'node:path';
import { fieldsOf, isRecord } from '../../../bridge/reading';
import { writeFileAtomically } from '../../files/writing';
import { PIXEL_VARIANTS, type PixelVariant } from './testArguments';
import type { EncoderReport } from './testEncoder';

/** Increase it when the tests become stricter. Encoders that passed earlier are then tested again. */
const TESTS_EDITION = 3;
const CARDS = '/sys/class/drm';

/** A verdict is valid as long as none of these change. */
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

/** Most drivers come with the kernel and have its version. NVIDIA's driver has its own. */
export const readCards = (folder = CARDS): Omit<Identity, 'ffmpegVersion'> => {
  const cards = cardsIn(folder).map((card) => {
    const device = join(folder, card, 'device');
    let driver = '';
    try {
      driver = basename(readlinkSync(join(device, 'driver')));
    } catch {
      // This card has no driver.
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

/**
 * Stores the verdicts. Encoders that passed are not tested again. Those that failed are, in the background, because
 * their driver may have been installed since.
 */
export const createKeptVerdicts = (file: string) => {
  const readAll = () => {
    try {
      return fieldsOf(JSON.parse(readFileSync(file, 'utf8')));
    } catch {
      return {};
    }
  };
  return {
    read: (encoder: string, identity: Identity): { passed?: PixelVariant } | undefined => {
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
