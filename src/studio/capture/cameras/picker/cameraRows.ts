import type { CameraSource } from '../../../composition';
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
  sources: readonly Pick<CameraSource, 'deviceId'>[],
  isPhysicalOnly: boolean,
): CameraRow[] =>
  cameras
    .map(({ deviceId, label }) => {
      const isVirtual = isVirtualCameraLabel(label);
      const users = sources.filter((source) => deviceId && source.deviceId === deviceId).length;
      const detail = `${isVirtual ? 'Virtual' : 'Physical'} camera${users > 0 ? ` · ${users} in use` : ''}`;
      return { deviceId, label, detail, isVirtual };
    })
    .filter(({ isVirtual }) => !(isPhysicalOnly && isVirtual));

/** The selected row: the operator's pick, else the preferred camera, else the first physical one. */
export const selectedRow = (rows: readonly CameraRow[], picked: string | null, preferred: string) =>
  rows.find(({ deviceId }) => deviceId === picked) ??
  rows.find(({ deviceId }) => deviceId === preferred) ??
  rows.find(({ isVirtual }) => !isVirtual) ??
  rows[0];
