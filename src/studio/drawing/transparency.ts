import type { SourceFilter } from '../composition';

const canMakeTransparent = ({ kind, settings }: SourceFilter): boolean => {
  if (kind === 'chromaKey') return true;
  if (kind === 'colorCorrection') return Number(settings.opacity ?? 100) < 100;
  return kind === 'imageMask' && !!settings.image && ['alpha', 'luminance'].includes(String(settings.blendMode));
};

/** Whether what lies behind a source may show through its picture, so that nothing black belongs behind it. */
export const sourceNeedsTransparency = ({ filters = [] }: { filters?: SourceFilter[] }): boolean =>
  filters.some((filter) => filter.enabled && canMakeTransparent(filter));
