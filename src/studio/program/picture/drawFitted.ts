import { fitBoxToPicture } from '../../composition';
import { createScaler, type DrawingContext, wholeOf } from '../../drawing';

const EDGE_COLOUR = 'rgba(185, 128, 255, 0.28)';

const scaler = createScaler();
let loaded: ImageBitmap | undefined;

/** Fits the picture into a canvas of any size. If that leaves black bars, a faint edge shows where the picture ends. */
export const drawFitted = (context: DrawingContext, picture: ImageBitmap): void => {
  const whole = wholeOf(context.canvas);
  const place = fitBoxToPicture(whole, picture);
  const hasBars = place.x > 0.5 || place.y > 0.5;
  if (hasBars) {
    context.fillStyle = '#000000';
    context.fillRect(0, 0, whole.w, whole.h);
  }
  if (picture !== loaded) scaler.load(picture);
  loaded = picture;
  scaler.draw(context, hasBars ? place : whole);
  if (!hasBars) return;
  context.strokeStyle = EDGE_COLOUR;
  context.strokeRect(place.x + 0.5, place.y + 0.5, place.w - 1, place.h - 1);
};
