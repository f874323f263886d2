import { friendlyConnectionError } from '../../../ui';
import type { WebSource } from '../../composition';
import { PageHand } from '../../webOverlays';

/**
 * Everything that the operator sees of a page besides its picture. If the page fails, its last picture stays, on air as
 * well.
 */
export const PageLayer = ({ source, hasPicture }: { source: WebSource; hasPicture: boolean }) => (
  <>
    {source.interactive && (
      <>
        <PageHand source={source} label={`${source.name} web overlay`} />
        <span className="layer__badge chip chip--lit">Interactive</span>
      </>
    )}
    {source.error && hasPicture && (
      <p className="layer__fault" role="status">
        {friendlyConnectionError(source.error)}
      </p>
    )}
  </>
);
