/*
 * Stores one watermark picture per account and serves it to whoever has its address. The routes
 * that change something go through signedIn, which also requires the body's userId to match the
 * caller, and they answer with a fresh access token carrying the changed account. Picture data
 * lives in the 'watermarks' data file, while the account holds only the address and the display
 * switch.
 */
import { newId } from '../accounts/accounts';
import { pictureType } from '../data/pictures';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Call, Reply, type Routes } from '../http/routes';
import type { UserServices } from './services';

/** Pages load a picture by its address alone, so its id is a secret. */
const WATERMARK_FOLDER = 'images/watermarks/';

const LARGEST_BYTES = 6 * 1024 * 1024;

type Kept = { id: string; type: string; base64: string };

const readPicture = (base64: unknown): Kept => {
  // The type named in the data URL is not used; pictureType judges the decoded bytes. Text of
  // another form leaves content undefined, and an empty buffer is judged instead.
  const [, content] = asText(base64).match(/^data:image\/[a-z]+;base64,(.+)$/s) ?? [];
  const picture = Buffer.from(content ?? '', 'base64');
  const type = pictureType(picture);
  if (!type) throw new Refusal(400, 'Use a PNG, JPEG or WEBP image for the watermark.');
  // The limit itself still passes: 6291456 bytes are kept, 6291457 are refused.
  if (picture.length > LARGEST_BYTES) throw new Refusal(413, 'Use an image under 6MB for the watermark.');
  return { id: newId(), type, base64: picture.toString('base64') };
};

export const watermarkRoutes = ({ accounts, signIns, dataFile }: UserServices): Routes => {
  const pictures = dataFile<Record<string, Kept>>('watermarks', {});
  const signedIn = (call: Call) => {
    const found = signIns.signedIn(call);
    if (call.body.userId !== found.account.id) throw new Refusal(403, 'This is not your account.');
    return found;
  };

  return {
    'POST images/upload': (call) => {
      const { account, signIn } = signedIn(call);
      if (call.body.type !== 'watermark') throw new Refusal(400, 'This service keeps watermarks only.');
      const picture = readPicture(call.body.base64);
      // The key is the account, so a new upload replaces the old picture, whose address then
      // answers 404.
      pictures.update((kept) => ({ ...kept, [account.id]: picture }));
      const watermarkURL = `${call.calledAt}/${WATERMARK_FOLDER}${picture.id}`;
      return { accessToken: signIns.accessToken({ account: accounts.change(account, { watermarkURL }), signIn }) };
    },
    'POST subscription/watermark/display': (call) => {
      const { account, signIn } = signedIn(call);
      const displayLogo = call.body.displayLogo === true;
      return { accessToken: signIns.accessToken({ account: accounts.change(account, { displayLogo }), signIn }) };
    },
    'POST subscription/watermark/reset-default': (call) => {
      const { account, signIn } = signedIn(call);
      pictures.update(({ [account.id]: _removed, ...others }) => others);
      return { accessToken: signIns.accessToken({ account: accounts.change(account, { watermarkURL: '' }), signIn }) };
    },
    [`GET ${WATERMARK_FOLDER}:id`]: ({ params }) => {
      // The store is keyed by account but the address holds the picture's id, so the values are
      // searched.
      const picture = Object.values(pictures.read()).find(({ id }) => id === params.id);
      if (!picture) throw new Refusal(404, 'There is no such picture.');
      return new Reply(200, Buffer.from(picture.base64, 'base64'), { 'content-type': picture.type });
    },
  };
};
