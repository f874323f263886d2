/*
 * Reads the clipboard by a real paste into the page.
 */
import type { Page } from 'playwright-core';
import { eventually } from './eventually';

/** Presses Ctrl+V, and returns the text that the page gets. */
export const paste = async (page: Page): Promise<string> => {
  // The handle keeps this object in the page, where the listener, added before the key press,
  // fills it later.
  const pasted = await page.evaluateHandle(() => {
    const heard = { text: '' };
    document.addEventListener('paste', ({ clipboardData }) =>
      Object.assign(heard, { text: clipboardData?.getData('text') }),
    );
    return heard;
  });
  await page.keyboard.press('Control+V');
  return eventually(() => pasted.evaluate(({ text }) => text));
};
