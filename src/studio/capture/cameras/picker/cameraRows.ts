import type { CameraSource } from '../../../composition';
import { isNamed } from '../../devices/knownDevices';
import type { DeviceEntry } from '../../state';

const VIRTUAL_CAMERA_WORDS = [
  'virtual',
  'obs',
  'lsvcam',
  'ndi',
  'xsplit',
  'snap\\s*camera',
  'manycam',
  'streamlabs',
  'e2esoft',
  'split\\s*cam',
  'droidcam',
  'iriun',
  'reincubate',
  'epoccam',
  'webcamoid',
  'camtwist',
  'mmhmm',
  'avatarify',
  'nvidia\\s*broadcast',
  'v-?cam',
  'unity\\s*capture',
  'deskshare',
  'altercam',
  'yawcam',
  'fake\\s*(web)?cam',
  'dummy\\s*cam',
  'screen\\s*capture',
];
const VIRTUAL_CAMERA = new RegExp(VIRTUAL_CAMERA_WORDS.join('|'), 'i');

/** Only the name of a camera tells whether it is virtual. */
export const isVirtualCameraLabel = (label: string): boolean => VIRTUAL_CAMERA.test(label);

export type CameraRow = { deviceId: string; label: string; detail: string; isVirtual: boolean };

export const cameraRows = (
  cameras: readonly DeviceEntry[],
  sources: readonly Pick<CameraSource, 'id' | 'deviceId'>[],
  isPhysicalOnly: boolean,
): CameraRow[] =>
  cameras
    .map(({ deviceId, label }) => {
      const isVirtual = isVirtualCameraLabel(label);
      // A copied scene has the same layers as the first one.
      const users = new Set(sources.flatMap((source) => (deviceId && source.deviceId === deviceId ? source.id : [])));
      const detail = `${isVirtual ? 'Virtual' : 'Physical'} camera${users.size > 0 ? ` · ${users.size} in use` : ''}`;
      return { deviceId, label, detail, isVirtual };
    })
    .filter(({ isVirtual }) => !(isPhysicalOnly && isVirtual));

type Shown = readonly Pick<CameraSource, 'deviceId'>[];
/**
 * The camera that a waiting layer probably means: one of its name that no scene shows yet, or else one that this scene
 * does not show.
 */
export const likelyCamera = (
  cameras: readonly DeviceEntry[],
  label: string | undefined,
  { inScenes, here }: { inScenes: Shown; here: Shown },
): DeviceEntry | undefined => {
  const freeIn = (shown: Shown) =>
    cameras.find(
      (camera) => isNamed(camera.label, label) && !shown.some(({ deviceId }) => deviceId === camera.deviceId),
    );
  return freeIn(inScenes) ?? freeIn(here);
};

/** The selected row: the operator's pick, else the preferred camera, else the first physical one. */
export const selectedRow = (rows: readonly CameraRow[], picked: string | null, preferred: string) =>
  rows.find(({ deviceId }) => deviceId === picked) ??
  rows.find(({ deviceId }) => deviceId === preferred) ??
  rows.find(({ isVirtual }) => !isVirtual) ??
  rows[0];
