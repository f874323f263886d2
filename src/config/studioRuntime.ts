import type { VarNeloBridge } from '../../bridge/mainWindow';

export type StudioRuntime = 'desktop' | 'web';
/** The global object of a page, or what stands for it. */
export type PageGlobal = { varnelo?: VarNeloBridge; open?: unknown };

const pageGlobal = (): PageGlobal => (typeof window === 'undefined' ? {} : window);

/** Whether the page runs inside the desktop application or in an ordinary browser. */
export const detectStudioRuntime = (global: PageGlobal = pageGlobal()): StudioRuntime => {
  const kind = global.varnelo?.runtime?.kind;
  if (kind === 'desktop' || kind === 'web') return kind;
  return global.varnelo?.desktop || global.varnelo?.nativeCapture ? 'desktop' : 'web';
};

export const desktopOnlyReason = (feature: string): string => `${feature} is available in the desktop Studio.`;
