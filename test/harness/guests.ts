/*
 * Brings test guests into the Studio and decodes what they have heard. The link comes first: the
 * page's actions create it, and the guests then join with it through the service. From there on
 * the page's store tells how far each guest is, first as a listed relay and then as a connected
 * one.
 */
import { spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import type { JSHandle } from 'playwright-core';
import type { GivenGuest } from '../../service/control/guests';
import type { StudioInPage } from './program';
import type { RunningService } from './service';
import { RECORDED_RATE } from './soundServer';
import { eventually } from './studio';

/** The sound that a guest has heard, as one channel. */
export const decodeSound = async (recording: Buffer): Promise<Float32Array> => {
  const raw = ['-vn', '-ac', '1', '-ar', String(RECORDED_RATE), '-f', 'f32le', '-'];
  const decoder = spawn('ffmpeg', ['-loglevel', 'error', '-i', '-', ...raw], { stdio: ['pipe', 'pipe', 'inherit'] });
  decoder.stdin.end(recording);
  // The copy gives the samples a buffer of their own that starts at 0. A Buffer may be a view into
  // a larger one, and passing it directly would turn each byte into a sample instead of every
  // four.
  return new Float32Array(new Uint8Array(await buffer(decoder.stdout)).buffer);
};

export const createGuestLink = (
  runtime: JSHandle<StudioInPage>,
  maxUses: number,
  { allowBackstageChat = false } = {},
): Promise<string> =>
  runtime.evaluate(
    async ({ store, actions }, options) => {
      await actions.createRemoteCameraSlot(options);
      return store.getState().remoteInvite?.universalLink ?? '';
    },
    { maxUses, allowBackstageChat },
  );

/** On a busy computer, six encoders take their time. */
const WITHIN_MS = 40_000;

/** Admits guests as soon as the Studio lists them, and waits until it receives them. */
export const letIn = async (
  runtime: JSHandle<StudioInPage>,
  service: RunningService,
  link: string,
  people: readonly GivenGuest[],
) => {
  // Everybody joins at once, but admission below goes one by one, and each wait has its own limit.
  // The result keeps the order of the people.
  const guests = await Promise.all(people.map((person) => service.joinGuest(link, person)));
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
