/*
 * Draws the guide lines whose flags are set in the shared UI state, and a mark in each corner
 * where both edge lines show.
 */
import { useStudioUiState } from '../selection';

const LINES = ['v', 'h', 'left', 'right', 'top', 'bottom'] as const;
/**
 * Each pair also supplies the style keys: top and left become top: 0 and left: 0.
 */
const CORNERS = [
  ['top', 'left'],
  ['top', 'right'],
  ['bottom', 'left'],
  ['bottom', 'right'],
] as const;

export const CenterGuides = () => {
  const guides = useStudioUiState((state) => state.centerGuides);
  const lines = LINES.filter((line) => guides[line]);
  if (lines.length === 0) return null;
  return (
    <div className="guides">
      {lines.map((line) => (
        <i key={line} data-guide={line} />
      ))}
      {CORNERS.filter(([down, across]) => guides[down] && guides[across]).map(([down, across]) => (
        <b key={`${down} ${across}`} style={{ [down]: 0, [across]: 0 }} />
      ))}
    </div>
  );
};
