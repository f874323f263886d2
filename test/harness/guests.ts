import { spawnSync } from 'node:child_process';
import type { JSHandle } from 'playwright-core';
import type { StudioInPage } from './program';
import type { RunningService } from './service';
import { RECORDED_RATE } from './soundServer';
import { eventually } from './studio';

/** What a guest has heard, as one channel. */
export const decodeSound = (recording: Buffer): Float32Array => {
  const raw = ['-vn', '-ac', '1', '-ar', String(RECORDED_RATE), '-f', 'f32le', '-'];
  const { stdout } = spawnSync('ffmpeg', ['-loglevel', 'error', '-i', '-', ...raw], {
    input: recording,
    maxBuffer: 1e9,
  });
  return new Float32Array(new Uint8Array(stdout).buffer);
};

/** Six encoders on a busy computer take their time. */
const WITHIN_MS = 40_000;

/** They are let in as soon as the Studio knows of them, and there when it sees and hears them. */
export const letIn = async (
  runtime: JSHandle<StudioInPage>,
  service: RunningService,
  link: string,
  names: readonly string[],
) => {
  const guests = await Promise.all(names.map((name) => service.joinGuest(link, { name })));
  for (const { id: contributionId } of guests) {
    const relayId = `production:${contributionId}`;
    const isKnown = () =>
      runtime.evaluate(({ store }, wanted) => store.getState().relays.some((relay) => relay.id === wanted), relayId);
    await eventually(isKnown, Boolean, WITHIN_MS);
    await runtime.evaluate(({ actions }, wanted) => actions.setGuestAdmission(wanted, 'approved'), relayId);
    const isReceived = () =>
      runtime.evaluate(({ store }, wanted) => {
        const relay = store.getState().relays.find(({ id }) => id === wanted);
        return relay?.subscribeStatus === 'connected';
      }, relayId);
    await eventually(isReceived, Boolean, WITHIN_MS);
  }
  return guests;
};
