/*
 * Checks the cleaning of device names, the requests for permission and the scale of the level
 * meter, with a fake in place of real devices.
 */
import { expect, test } from 'vitest';
import { askForDevices } from './askForDevices';
import { cleanDeviceLabel } from './deviceLabel';
import { levelOfAmplitude } from './useMicrophoneLevel';

test.each([
  ['HD Webcam (046d:085E)', 'HD Webcam'],
  ['(046d:085e)', 'Camera 2'],
  ['Camera (front)', 'Camera (front)'],
])('the device %s is called %s', (label, name) => expect(cleanDeviceLabel(label, 'Camera 2')).toBe(name));

test('the microphone is asked for although the camera is missing, and no device stays open', async () => {
  let open = 0;
  const stop = () => {
    open -= 1;
  };
  const asked: MediaStreamConstraints[] = [];
  await askForDevices({
    getUserMedia: async (kind = {}) => {
      asked.push(kind);
      // Only the camera request fails here, and that must not keep the microphone from being asked
      // for.
      if (kind.video) throw new DOMException('none', 'NotFoundError');
      open += 1;
      return { getTracks: () => [{ stop }] } as unknown as MediaStream;
    },
  });
  expect([asked, open]).toEqual([[{ video: true }, { audio: true }], 0]);
});

// The meter spans 60 dB: 10 ** -1.5 is -30 dB and fills half of it, and 0.001 is its lower end.
test.each([
  [0, 0],
  [0.0001, 0],
  [0.001, 0],
  [10 ** -1.5, 0.5],
  [1, 1],
  [2, 1],
])('an amplitude of %d fills %d of the meter', (amplitude, level) =>
  expect(levelOfAmplitude(amplitude)).toBeCloseTo(level),
);
