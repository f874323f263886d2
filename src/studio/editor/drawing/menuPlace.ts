const MARGIN = 8;
const GAP = 6;

type Measures = {
  toggle: { left: number; right: number; bottom: number };
  menuWidth: number;
  /** From the menu's left edge to the point that stands under the middle of the toggle. */
  pivot: number;
  windowWidth: number;
};

/** In a window that is too narrow, the start of the menu is seen. */
export const drawingMenuPlace = ({ toggle, menuWidth, pivot, windowWidth }: Measures) => {
  const wanted = (toggle.left + toggle.right) / 2 - pivot;
  const left = Math.max(MARGIN, Math.min(wanted, windowWidth - MARGIN - menuWidth));
  return { left: Math.round(left), top: Math.round(toggle.bottom + GAP) };
};

/** Keeps the gap between colour and line width under the toggle, until what it returns is called. */
export const placeDrawingMenu = (menu: HTMLElement): (() => void) | undefined => {
  const tools = menu.parentElement;
  const toggle = tools?.querySelector('.vn-draw-toggle');
  const color = menu.querySelector('.vn-drawing-color');
  const lineWidth = menu.querySelector('.vn-drawing-width');
  if (!tools || !toggle || !color || !lineWidth) return undefined;

  const place = () => {
    const { left: menuLeft, width: menuWidth } = menu.getBoundingClientRect();
    const { left, top } = drawingMenuPlace({
      toggle: toggle.getBoundingClientRect(),
      menuWidth,
      pivot: (color.getBoundingClientRect().right + lineWidth.getBoundingClientRect().left) / 2 - menuLeft,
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
