import type { MediaSource } from '../../composition';
import type { StudioSystem } from '../../runtime';
import { isAnotherScene } from '../../scenes';
import {
  autoPlayCommands,
  hasEnded,
  inactiveCommands,
  isAutoPlayDue,
  type MediaCommand,
  type Occasion,
  playableOf,
  type Transport,
} from '../transport/playback';
import type { ClipUse } from './clipUses';

/** What the clips were used for at one moment. */
export type Look = {
  /** The production on the canvas. */
  system: StudioSystem;
  /** The scene on Vero. */
  sceneId: string;
  uses: ReadonlyMap<string, ClipUse>;
  /** The clips that the production that is set aside has on Vero. It comes back as it was. */
  aside: ReadonlySet<string>;
};

/** `what` has happened to the clip. The commands for those that have come "on air" follow when all players are open. */
export type Order = { source: MediaSource; what: 'on air' | 'off air' | 'another file'; commands: MediaCommand[] };

/**
 * Decides what the clips do after a change of what Vero shows, or at an `event`, when both looks are the same. A clip
 * without a transport has neither been started nor stopped since the Studio opened.
 */
export const decide = (
  before: Look,
  now: Look,
  transports: Readonly<Record<string, Transport>>,
  event?: Extract<Occasion, 'show' | 'recording'>,
): Order[] => {
  /** Another film in the place of the old one has just come. */
  const knownAs = ({ id, filePath }: MediaSource): ClipUse | undefined => {
    const was = before.uses.get(id);
    return was?.source.filePath === filePath ? was : undefined;
  };

  const isBack = (id: string) => now.system !== before.system && before.aside.has(id);

  const left = [...before.uses].flatMap(([id, { source, isHeld }]): Order[] => {
    const next = now.uses.get(id);
    if (next && !knownAs(next.source))
      return [{ source: next.source, what: 'another file', commands: [{ type: 'stop' }] }];
    // Both productions may have the same clip, from a preset. This one then pauses its own.
    const isAside = !next && now.aside.has(id);
    if (!isHeld || next?.isHeld || isAside || !transports[id]) return [];
    const last = next?.source ?? source;
    return [{ source: last, what: 'off air', commands: inactiveCommands(playableOf(last).settings) }];
  });

  const come = [...now.uses].flatMap(([id, { source, isOnAir }]): Order[] => {
    const was = knownAs(source);
    const change = was?.isHeld ? isAnotherScene(now.sceneId, before.sceneId) && 'scene' : 'arrival';
    const occasion = event ?? change;
    if (!isOnAir || !occasion || isBack(id)) return [];
    const media = playableOf(source);
    const transport = transports[id] ?? { playing: false, positionSec: source.positionSec ?? 0 };
    const clip = {
      kind: source.kind,
      isHeard: was?.audience === 'everybody',
      hasEnded: hasEnded(transport, media),
      isUntouched: transports[id] === undefined,
    };
    const isDue = isAutoPlayDue(occasion, clip, transport, media.settings);
    if (!isDue && occasion !== 'arrival') return [];
    return [{ source, what: 'on air', commands: isDue ? autoPlayCommands(media.settings) : [] }];
  });
  return [...left, ...come];
};
