/*
 * Shows the switch for drawing, the menu with its options, and the key that erases all strokes.
 * Nothing is kept here: the components read the tool, brush, color and size from the studio state
 * and change them through the canvas actions. The tool is the one switch for it all: at 'select'
 * the menu is gone, and at 'draw' or 'erase' it is open.
 */
import { Eraser, Highlighter, Pen, Pencil, PenLine, Trash2 } from 'lucide-react';
import { useEffect } from 'react';
import { Button, ColourField, IconButton, Segments, Slider } from '../../../ui';
import { DRAWING_BRUSHES } from '../../drawing';
import { isCanvasOnVero, useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';

const MENU_ID = 'vn-draw-menu';
/**
 * Looked up by the id of a brush, so a new entry in DRAWING_BRUSHES needs an icon here too.
 */
const BRUSH_ICONS = { pen: Pen, marker: Highlighter, pencil: Pencil };

const BRUSHES = DRAWING_BRUSHES.map(({ id, label, title }) => ({
  value: id,
  label,
  hint: title,
  icon: BRUSH_ICONS[id],
}));

const DrawingMenu = () => {
  const actions = useCanvas().actions;
  // Erasing is a tool of its own and leaves the chosen brush in the state, so the same brush is
  // there when drawing goes on.
  const isErasing = useStudio((state) => state.drawingTool === 'erase');
  const brush = useStudio((state) => state.drawingBrush);
  const color = useStudio((state) => state.drawingColor);
  const size = useStudio((state) => state.drawingSize);
  // Choosing a brush also ends erasing. Otherwise the operator would pick a pen and still erase
  // with it.
  const chooseBrush = (chosen: string) => {
    actions.setDrawingBrush(chosen);
    actions.setDrawingTool('draw');
  };

  return (
    <fieldset id={MENU_ID} className="drawing-menu" aria-label="Drawing options">
      <Segments label="Brush" options={BRUSHES} value={isErasing ? '' : brush} onChange={chooseBrush} />
      <span className="vn-drawing-color" data-tip="Drawing color">
        Color
        <ColourField label="Drawing color" value={color} onChange={actions.setDrawingColor} />
      </span>
      <span className="vn-drawing-width" data-tip="Line width also controls the eraser diameter">
        Line
        <Slider
          label="Drawing line and eraser width"
          value={size}
          min={2}
          max={32}
          format={(width) => `${width} px`}
          hasReadout
          onChange={actions.setDrawingSize}
        />
      </span>
      <Button
        icon={Eraser}
        data-tip="Erase drawing strokes"
        aria-pressed={isErasing}
        onClick={() => actions.setDrawingTool(isErasing ? 'draw' : 'erase')}
      >
        Erase
      </Button>
    </fieldset>
  );
};

/**
 * Draw, in the top bar. Its options are open for as long as the operator draws. A drawing stays in its scene, so the key
 * that erases it is there whenever there is one.
 */
export const DrawingTools = () => {
  // Erasing counts as active too, so pressing Draw while erasing stops drawing altogether and does
  // not go back to the pen.
  const isActive = useStudio((state) => state.drawingTool !== 'select');
  const hasStrokes = useStudio((state) => state.drawingStrokes.length > 0);
  // The effect below depends on the identity of setDrawingTool. If it changed between renders, the
  // cleanup would run and put the tool back to 'select' in the middle of drawing.
  const { setDrawingTool, clearDrawing } = useCanvas().actions;
  const tip = useStudio(isCanvasOnVero) ? 'Draw on the Vero canvas' : 'Draw on Preview. TAKE shows it.';
  // Stop drawing when this control goes, as in somebody else's show: the operator could not stop it any more.
  useEffect(() => () => setDrawingTool('select'), [setDrawingTool]);
  return (
    <div className="drawing-tools">
      <Button
        className="vn-draw-toggle"
        kind="quiet"
        icon={PenLine}
        data-tip={isActive ? 'Stop drawing' : tip}
        aria-pressed={isActive}
        aria-expanded={isActive}
        aria-controls={MENU_ID}
        onClick={() => setDrawingTool(isActive ? 'select' : 'draw')}
      >
        Draw
      </Button>
      {hasStrokes && <IconButton icon={Trash2} size="l" label="Erase all" onClick={clearDrawing} />}
      {isActive && <DrawingMenu />}
    </div>
  );
};
