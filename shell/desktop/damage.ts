/*
 * Reports what was painted on a surface, in the coordinates of its picture. The server collects
 * the damage; each call moves it into one reused region, fetches that and shifts it by the
 * surface's origin.
 */
import type { Damage, Fixes } from 'x11';
import { answerOf, type XConnection } from '../x11/connection';
import type { Rectangle } from '../x11/displays';
import type { Surface } from './surface';

const ONLY_THAT_IT_CHANGED = 3;
const ALL_OF_IT = 0;

/** The returned function says which parts of the surface were painted since the previous call. */
export const watchDamage = async ({ client, extension }: XConnection, surface: Surface) => {
  const fixes = await extension<Fixes>('fixes');
  const damage = await extension<Damage>('damage');
  const collected = client.AllocID();
  const taken = client.AllocID();
  fixes.CreateRegion(taken, []);
  damage.Create(collected, surface.watched().drawable, ONLY_THAT_IT_CHANGED);

  return async () => {
    // Emptying comes before fetching, so anything painted in between is kept for the next call.
    damage.Subtract(collected, ALL_OF_IT, taken);
    const { rectangles } = await answerOf<{ rectangles: Rectangle[] }>((answer) => fixes.FetchRegion(taken, answer));
    const origin = surface.watched();
    return rectangles.map((part) => ({ ...part, x: part.x - origin.x, y: part.y - origin.y }));
  };
};
