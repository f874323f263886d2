/*
 * Runs an Xorg server with the dummy driver and uses xrandr to place a second output to the right
 * of the first, so that a test can take it away and bring it back. The returned object is the
 * plain display with plugging and a brightness watch added. Its own end replaces the plain one,
 * because the folder with the server's configuration has to go as well.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Display, startDisplay } from './display';

const CONFIGURATION = `
Section "ServerFlags"
  Option "AutoAddDevices" "false"
  Option "AutoEnableDevices" "false"
  Option "DontVTSwitch" "true"
EndSection
Section "Device"
  Identifier "card"
  Driver "dummy"
  VideoRam 65536
EndSection
Section "Monitor"
  Identifier "monitor"
  HorizSync 5-1000
  VertRefresh 5-200
  Modeline "1920x1080" 148.50 1920 2008 2052 2200 1080 1084 1089 1125
EndSection
Section "Screen"
  Identifier "screen"
  Device "card"
  Monitor "monitor"
  DefaultDepth 24
  SubSection "Display"
    Depth 24
    Modes "1920x1080"
  EndSubSection
EndSection
`;

export type TwoDisplays = Display & {
  plugIn: () => void;
  unplug: () => void;
  /**
   * Watches the right display. The returned function ends this, and gives the brightness of the brightest picture, from
   * 0 to 255.
   */
  watchBrightness: () => () => Promise<number>;
};

/** A desktop of two displays of 1920 by 1080 beside each other. The right one can be unplugged. */
export const startTwoDisplays = async (): Promise<TwoDisplays> => {
  const folder = mkdtempSync(join(tmpdir(), 'displays-'));
  writeFileSync(join(folder, 'xorg.conf'), CONFIGURATION);
  const display = await startDisplay({
    server: '/usr/lib/xorg/Xorg',
    given: [
      ...['-config', join(folder, 'xorg.conf'), '-logfile', join(folder, 'log')],
      ...['-noreset', '-sharevts', '-novtswitch'],
    ],
  });
  const plugIn = () => {
    display.run('xrandr', '--output', 'DUMMY1', '--mode', '1920x1080', '--right-of', 'DUMMY0');
  };
  // An output accepts only modes that it lists, so the mode is added here before the first plugIn
  // selects it.
  display.run('xrandr', '--addmode', 'DUMMY1', '1920x1080');
  plugIn();
  return {
    ...display,
    plugIn,
    unplug: () => {
      display.run('xrandr', '--output', 'DUMMY1', '--off');
    },
    watchBrightness: () => {
      // Both displays share one desktop, in which the right one begins at x 1920.
      const grab = ['-framerate', '50', '-video_size', '1920x1080', '-i', `${display.name}+1920,0`];
      // Area scaling averages each picture down to one gray pixel of one byte, so every byte on
      // the output is the brightness of one picture.
      const onePixel = ['-vf', 'scale=1:1:flags=area', '-pix_fmt', 'gray', '-f', 'rawvideo', '-'];
      const camera = spawn('ffmpeg', ['-v', 'error', '-f', 'x11grab', ...grab, ...onePixel]);
      let brightest = 0;
      camera.stdout.on('data', (pixels: Buffer) => {
        // A chunk can hold several pictures: the bytes 12, 200 and 90 raise the value to 200.
        brightest = Math.max(brightest, ...pixels);
      });
      return async () => {
        camera.kill('SIGINT');
        // The close event comes after the output has ended, so the last pictures still count.
        await once(camera, 'close');
        return brightest;
      };
    },
    end: () => {
      // The server logs into the folder, so it ends before the folder is deleted.
      display.end();
      rmSync(folder, { recursive: true, force: true });
    },
  };
};
