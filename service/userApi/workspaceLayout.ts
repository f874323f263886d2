/*
 * Keeps one workspace layout per account in a single data file, keyed by account id. Both routes
 * take that id from the sign-in, not from the request body.
 */
import { asFields, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

type Stored = { layout: Fields; updatedAt: string };

export const workspaceLayoutRoutes = ({ signIns, dataFile }: UserServices): Routes => {
  const layouts = dataFile<Record<string, Stored>>('workspace-layouts', {});
  return {
    'GET users/studio-workspace-layout': (call) => {
      const { account } = signIns.signedIn(call);
      return layouts.read()[account.id] ?? { layout: null, updatedAt: null };
    },

    'PUT users/studio-workspace-layout': (call) => {
      const { account } = signIns.signedIn(call);
      const { layout } = call.body;
      // `typeof` also gives 'object' for null and arrays, so both need their own test. A missing
      // layout is refused here too.
      if (typeof layout !== 'object' || layout === null || Array.isArray(layout))
        throw new Refusal(400, 'A valid workspace layout is required.');
      const updatedAt = new Date().toISOString();
      // Spreading `content` keeps the other accounts' entries; this account's layout is replaced,
      // not merged.
      layouts.update((content) => ({ ...content, [account.id]: { layout: asFields(layout), updatedAt } }));
      return { updatedAt };
    },
  };
};
