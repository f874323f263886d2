/*
 * Lists the presets with their descriptions and makes ids for new ones. Built-in layouts are
 * matched to their catalogue entries by position, so both lists must keep the same order.
 */
import { searchable } from '../../../typedText';
import { allBuiltInWorkspaceLayouts, builtInLayoutCatalog } from './builtInLayouts';
import type { WorkspaceLayout } from './layoutModel';

export type CataloguedPreset = { preset: WorkspaceLayout; description: string };

/** The built-in layouts, followed by the operator's own. */
export const presetCatalog = (userPresets: readonly WorkspaceLayout[]): CataloguedPreset[] => [
  ...allBuiltInWorkspaceLayouts().map((preset, index) => ({
    preset,
    description: builtInLayoutCatalog[index]?.detail ?? '',
  })),
  ...userPresets.map((preset) => ({
    preset,
    description: preset.origin === 'project' ? 'Restored from a Studio project' : 'Your saved Studio workspace',
  })),
];

/** Turns "Café Talk!" into "user-cafe-talk-" and the time. */
export const userPresetId = (name: string, now: number): string => {
  const slug = searchable(name)
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 48);
  // A name that leaves no letters or digits becomes "workspace". The time keeps presets of the
  // same name apart.
  return `user-${slug || 'workspace'}-${now}`;
};
