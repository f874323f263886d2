/*
 * Draws the logo and the name as one labelled image, so that screen readers announce it once.
 */
import { LogoStrokes } from '../ui/pictures/Brand';

export const Wordmark = () => (
  <span className="wordmark" role="img" aria-label="VarNelo Studio">
    <svg viewBox="0 0 22 18" aria-hidden="true">
      <LogoStrokes />
    </svg>
    <span>
      VarNelo <span>Studio</span>
    </span>
  </span>
);
