import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import type { WebOverlayMouseEvent } from '../../../../bridge/media/webOverlay';
import { mediaOwnerIdOf, toBoxAxes, type WebSource } from '../../composition';
import { useWebOverlays } from '../createWebOverlays';
import { mapPointToPage, toOverlayMouseEvent, toOverlayWheelEvent } from './inputEvents';

type Point = ReturnType<typeof mapPointToPage>;
/** `source` has the crop and rotation with which the page is shown here. */
type PageHandProps = { source: WebSource; label: string; ref?: Ref<HTMLElement> };

/**
 * Lies over the picture of a page, and passes the mouse on to it. A press holds the mouse until the button is released,
 * even outside the page: otherwise, a slider would follow the mouse for ever.
 */
export const PageHand = ({ source, label, ref }: PageHandProps) => {
  const { sendWebOverlayInput } = useWebOverlays().actions;
  const element = useRef<HTMLDivElement>(null);
  useImperativeHandle(ref, () => element.current as HTMLElement);

  const pointUnder = useEffectEvent(({ clientX, clientY }: MouseEvent) => {
    const { offsetWidth: width = 1, offsetHeight: height = 1 } = element.current ?? {};
    // The centre stays in place, whatever the rotation.
    const bounds = element.current?.getBoundingClientRect() ?? new DOMRect();
    const centre = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 };
    const fromCentre = toBoxAxes(clientX - centre.x, clientY - centre.y, source.rotation ?? 0);
    return mapPointToPage({ x: fromCentre.x + width / 2, y: fromCentre.y + height / 2 }, { width, height }, source);
  });
  const send = useEffectEvent((type: WebOverlayMouseEvent['type'], event: MouseEvent, at = pointUnder(event)) => {
    sendWebOverlayInput(mediaOwnerIdOf(source), [toOverlayMouseEvent(type, at, event)]);
    return at;
  });
  const scroll = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    sendWebOverlayInput(mediaOwnerIdOf(source), [toOverlayWheelEvent(pointUnder(event), event)]);
  });

  useEffect(() => {
    const area = element.current;
    if (!area) return;
    const gone = new AbortController();
    const { signal } = gone;
    /**
     * The button that is held down. If the page goes before the release, the button is released at the mouse's last
     * place.
     */
    let held: { release: AbortController; last: MouseEvent; at: Point } | undefined;

    const letGo = (event: MouseEvent, at?: Point) => {
      held?.release.abort();
      held = undefined;
      send('mouseUp', event, at);
    };
    const press = (event: MouseEvent) => {
      event.preventDefault();
      area.focus({ preventScroll: true });
      held?.release.abort();
      const release = new AbortController();
      held = { release, last: event, at: send('mouseDown', event) };
      window.addEventListener('mouseup', (up) => letGo(up), { signal: release.signal });
      window.addEventListener('mousemove', move, { signal: release.signal });
    };
    const move = (event: MouseEvent) => {
      const at = send('mouseMove', event);
      if (held) held = { ...held, last: event, at };
    };
    // While a button is held, the window's own listener hears each move.
    const moveFreely = (event: MouseEvent) => held || move(event);

    area.addEventListener('pointerdown', (event) => event.stopPropagation(), { signal });
    area.addEventListener('mousedown', press, { signal });
    area.addEventListener('mousemove', moveFreely, { signal });
    area.addEventListener('mouseenter', (event) => held || send('mouseEnter', event), { signal });
    area.addEventListener('mouseleave', (event) => held || send('mouseLeave', event), { signal });
    area.addEventListener('wheel', scroll, { signal, passive: false });
    area.addEventListener('contextmenu', (event) => event.preventDefault(), { signal });
    return () => {
      gone.abort();
      if (held) letGo(held.last, held.at);
    };
  }, []);

  return <div ref={element} className="page-hand" role="application" aria-label={label} tabIndex={-1} />;
};
