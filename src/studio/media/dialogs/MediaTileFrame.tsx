/*
 * Draws one still of a file on a small canvas, and asks for it only once that canvas comes into
 * view. The effect owns both the observer and the read, so a new path or an unmount ends whichever
 * is still pending.
 */
import { useEffect, useRef } from 'react';
import { stillContextOf } from '../../drawing';
import { addressOf, readFile } from '../reader/readFile';

const SIZE = { width: 320, height: 180 };

/** One picture of a file, read when its tile comes into view. */
export const MediaTileFrame = ({ filePath }: { filePath: string }) => {
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const element = canvas.current;
    if (!element) return;
    const reading = new AbortController();
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry?.isIntersecting) return;
      // One sighting is enough: while observed, the tile would read the file again each time it
      // came back into view.
      observer.disconnect();
      const job = { kind: 'stills', address: addressOf(filePath), at: 'early', size: SIZE } as const;
      void readFile(
        job,
        (news) => {
          if (news.kind !== 'still') return;
          stillContextOf(element)?.drawImage(news.picture, 0, 0);
          news.picture.close();
        },
        reading.signal,
      );
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      reading.abort();
    };
  }, [filePath]);

  return <canvas ref={canvas} {...SIZE} aria-hidden />;
};
