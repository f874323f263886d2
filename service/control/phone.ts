/*
 * Lets a test go live on the phone of an account, mute or end that live, and read what the phone
 * said and received. It keeps one phone at a time, with its lines and its recording, and each new
 * start replaces all three.
 */
import { createRecording } from '../guests/recording';
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import { Reply, type Routes } from '../http/routes';
import { type PhoneLive, startPhoneLive } from '../phone/phone';
import type { UserServices } from '../userApi/services';

/** Lets tests go live on an account's phone. */
export const createPhoneControl = () => {
  // Stays set after the live has ended, and is empty before the first start.
  let phone: PhoneLive | undefined;
  let said: string[] = [];
  let recording = createRecording();

  const goLive = async ({ accounts, signIns }: UserServices, { email }: Fields, userAddress: string) => {
    const account = accounts.findBy('email', asText(email));
    if (!account) throw new Refusal(404, 'There is no account with this e-mail address.');
    // Both are replaced before the start, so that what the phone reports while starting already
    // counts for the new live.
    said = [];
    recording = createRecording();
    phone = await startPhoneLive({
      userAddress,
      accessToken: signIns.start(account).accessToken,
      say: (line) => said.push(line),
      onReceived: { onPacket: recording.add, onPictureLost: recording.losePicture },
      onEnd: () => {},
    });
  };

  return {
    createRoutes: (services: UserServices, userAddress: string): Routes => ({
      'POST phone-live': async ({ body }) => {
        // One call can start, mute and end, in this order. Without a phone, the last two do
        // nothing.
        if (body.email) await goLive(services, body, userAddress);
        if (typeof body.isMuted === 'boolean') await phone?.setMuted(body.isMuted);
        if (body.isLive === false) await phone?.end();
      },
      'GET phone-live': () => ({ said }),
      'GET phone-live/recording': () => new Reply(200, recording.read(), { 'content-type': 'video/x-matroska' }),
    }),
    dispose: () => phone?.end(),
  };
};
