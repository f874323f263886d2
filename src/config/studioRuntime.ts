import type { VarNeloBridge } from '../../bridge/mainWindow';

export type StudioRuntime = 'desktop' | 'web';
/** The `window` of a page, or a stand-in for it. */
export type PageGlobal = { varnelo?: VarNeloBridge; open?: unknown };

const pageGlobal = (): PageGlobal => (typeof window === 'undefined' ? {} : window);

/** Finds out if the page runs in the desktop program or in an ordinary browser. */
export const detectStudioRuntime = (global: PageGlobal = pageGlobal()): StudioRuntime => {
  const kind = global.varnelo?.runtime?.kind;
  if (kind === 'desktop' || kind === 'web') return kind;
  return global.varnelo?.desktop || global.varnelo?.nativeCapture ? 'desktop' : 'web';
};

export const desktopOnlyReason = (feature: string): string =>
  `${feature} is only available in VarNelo Studio for desktop.`;
