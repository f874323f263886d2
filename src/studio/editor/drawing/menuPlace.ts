const MARGIN = 8;
const GAP = 6;

type Measures = { toggle: { left: number; bottom: number }; menuWidth: number; windowWidth: number };

/**
 * Below the toggle and to its right: further left stands the name of the scene that is on air. In a window that is too
 * narrow, the start of the menu is seen.
 */
export const drawingMenuPlace = ({ toggle, menuWidth, windowWidth }: Measures) => ({
  left: Math.round(Math.max(MARGIN, Math.min(toggle.left, windowWidth - MARGIN - menuWidth))),
  top: Math.round(toggle.bottom + GAP),
});

/** Keeps the menu at its toggle, until what it returns is called. */
export const placeDrawingMenu = (menu: HTMLElement): (() => void) | undefined => {
  const tools = menu.parentElement;
  const toggle = tools?.querySelector('.vn-draw-toggle');
  if (!tools || !toggle) return undefined;

  const place = () => {
    const { left, top } = drawingMenuPlace({
      toggle: toggle.getBoundingClientRect(),
      menuWidth: menu.offsetWidth,
      windowWidth: window.innerWidth,
    });
    menu.style.left = `${left}px`;
    menu.style.top = `${top}px`;
  };
  const observer = new ResizeObserver(place);
  observer.observe(menu);
  observer.observe(tools);
  window.addEventListener('resize', place);
  place();
  return () => {
    observer.disconnect();
    window.removeEventListener('resize', place);
  };
};
