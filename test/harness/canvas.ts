import type { Locator, Page } from 'playwright-core';

export type Point = { x: number; y: number };

/** The webinar's production is stored beside it, under a longer name. */
const WORKSPACE_KEY = 'studio-workspace-v\\d+:[^:]+$';

/** The production that the Studio has saved, which happens a moment after a change. */
export const savedProduction = <Workspace>(page: Page): Promise<Workspace> =>
  page.evaluate(
    (part) => JSON.parse(Object.entries(localStorage).find(([key]) => new RegExp(part).test(key))?.[1] ?? '{}'),
    WORKSPACE_KEY,
  );

export const layerOf = (page: Page, key: string): Locator => page.locator(`[data-layer="${key}"]`);

export const placeOf = async (element: Locator) => {
  const place = await element.boundingBox();
  if (!place) throw new Error(`${element} is not shown.`);
  return place;
};

export const middleOf = async (element: Locator): Promise<Point> => {
  const { x, y, width, height } = await placeOf(element);
  return { x: x + width / 2, y: y + height / 2 };
};

/** Grabs an element in its middle and moves the pointer by this many pixels, without letting go. */
export const pull = async (element: Locator, by: Point): Promise<void> => {
  const { mouse } = element.page();
  const { x, y } = await middleOf(element);
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + by.x, y + by.y, { steps: 5 });
};

export const drag = async (element: Locator, by: Point): Promise<void> => {
  await pull(element, by);
  await element.page().mouse.up();
};
