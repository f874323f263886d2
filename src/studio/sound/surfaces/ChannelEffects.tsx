/*
 * Renders a read-only page that lists the mixer's channel names and, below them, effects that
 * cannot be configured. The names come from the studio store, while the effect entries are one
 * constant that all renders share.
 */
import { MissingFeatures, PageSection, SurfacePage } from '../../../ui';
import { useStudio } from '../../runtime';

const EFFECTS = ['Noise suppression', 'Gate', 'Compressor', 'Equalizer', 'Limiter'].map((title) => ({
  title,
  text: 'No runtime processor or parameter API is available.',
  action: 'Configure',
}));

export const ChannelEffects = () => {
  // The selector hands back the stored map itself. `Object.keys` builds a new array on each call,
  // so it stays outside the selector.
  const names = Object.keys(useStudio((state) => state.channels));
  return (
    <SurfacePage>
      <PageSection title={`${names.length} mixer channel${names.length === 1 ? '' : 's'}`}>
        <p className="note">Gain, mute, monitoring, and solo remain available in the production mixer.</p>
        <ul className="page-list">
          {names.map((name) => (
            <li key={name} className="row">
              <span className="row__text">{name}</span>
              <span className="note">No effect chain</span>
            </li>
          ))}
        </ul>
      </PageSection>
      <MissingFeatures
        features={EFFECTS}
        title="No DSP engine"
        text="Applying, bypassing, or metering an effect chain would be fictional, so every effect control remains disabled."
      />
    </SurfacePage>
  );
};
