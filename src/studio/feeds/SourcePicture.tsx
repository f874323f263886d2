import './feeds.css';
import { useEffect, useRef, useState } from 'react';
import { useStore } from '../../store';
import { classes } from '../../ui';
import { type Crop, type Fit, normalizeCrop, type Size } from '../composition';
import { filtersNeedTransparency, runnableFilters, type SourceFilter } from '../filters';
import { shownFeed, useFeeds } from './createFeeds';
import type { Intake } from './intake';

/** The real size of the picture that is shown, once the first has arrived. */
export const useSourceSize = (sourceId: string): Size | undefined =>
  useStore(useFeeds().sources, (sources) => shownFeed(sources[sourceId])?.size);

type SourcePictureProps = {
  sourceId: string;
  crop?: Crop;
  fit?: Fit;
  filters?: readonly SourceFilter[];
  isMirrored?: boolean;
  label?: string;
  className?: string;
};

/** A new intake draws into a new canvas. The old one stays below it for this long, until the new one has a picture. */
const DRAWN_WITHIN_MS = 1000;
/** When only the filters change, the same intake draws, and it has a picture at hand. */
const REDRAWN_WITHIN_MS = 100;

/** The cropped part of a source, fitted into the parent. Its intake draws it, so no frame passes the page thread. */
export const SourcePicture = ({
  sourceId,
  crop,
  fit = 'contain',
  filters,
  isMirrored,
  label,
  className,
}: SourcePictureProps) => {
  const { sources } = useFeeds();
  const intake = useStore(sources, (feeds) => shownFeed(feeds[sourceId])?.intake);
  const isTransparent = useStore(sources, (feeds) => shownFeed(feeds[sourceId])?.hasAlpha ?? false);
  const hasAlpha = isTransparent || filtersNeedTransparency(filters);
  const host = useRef<HTMLDivElement>(null);
  const endLast = useRef(() => {});
  const [surface, setSurface] = useState<ReturnType<Intake['addSurface']>>();

  // A canvas can be handed to a worker only once, so each intake gets a new one, and so does a change of transparency.
  useEffect(() => {
    if (!intake) return;
    const canvas = document.createElement('canvas');
    host.current?.append(canvas);
    const added = intake.addSurface(canvas, hasAlpha);
    setSurface(added);
    // The old canvas shows through a transparent one: a green wall would stay visible for a second.
    if (hasAlpha) setTimeout(endLast.current, REDRAWN_WITHIN_MS);
    return () => {
      setSurface(undefined);
      const end = () => {
        added.close();
        canvas.remove();
      };
      endLast.current = end;
      // The next canvas may be transparent, too, and this one would show through it.
      if (!hasAlpha && sources.getState()[sourceId]) setTimeout(end, DRAWN_WITHIN_MS);
      else end();
    };
  }, [sources, sourceId, intake, hasAlpha]);

  const { x, y, w, h } = normalizeCrop(crop);
  const chain = JSON.stringify(runnableFilters(filters));
  useEffect(() => {
    if (!surface || !host.current) return;
    const observer = new ResizeObserver(([entry]) => {
      const { width = 0, height = 0 } = entry?.contentRect ?? {};
      const ratio = Math.min(devicePixelRatio, 2);
      surface.reshape({
        room: { width: width * ratio, height: height * ratio },
        crop: { x, y, w, h },
        fit,
        filters: JSON.parse(chain),
      });
    });
    observer.observe(host.current);
    return () => observer.disconnect();
  }, [surface, x, y, w, h, fit, chain]);

  return (
    <div
      ref={host}
      {...(label && { role: 'img', 'aria-label': label })}
      className={classes(
        'source-picture',
        fit === 'cover' && 'source-picture--cover',
        isMirrored && 'source-picture--mirrored',
        className,
      )}
    />
  );
};
