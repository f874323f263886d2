/*
 * Shows a fixed page that explains why alerts are unavailable; it reads no state and offers no
 * handlers of its own.
 */
import { MissingFeatures, SurfacePage } from '../../../ui';

/**
 * Each entry pairs a reason with the label of the action it blocks.
 */
const FEATURES = [
  {
    title: 'No alert provider is connected',
    text: 'Studio does not currently receive follower, subscription, donation, milestone, or webhook events.',
    action: 'Connect provider',
  },
  {
    title: 'No event-backed renderer',
    text: 'The existing overlay renderer intentionally draws nothing because it has no real alert event state.',
    action: 'Test alert',
  },
];

export const AlertBox = () => (
  <SurfacePage>
    <MissingFeatures
      features={FEATURES}
      title="Unavailable in this build"
      text="Alert style, provider toggles, test events, and custom webhooks stay disabled rather than generating sample activity."
    />
  </SurfacePage>
);
