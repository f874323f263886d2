/*
 * Builds the notice shown when a platform does not let an account go live. The cause is chosen in
 * a fixed order: missing permissions first, then the platform's own text with a link, then a
 * general sentence for a platform without a text. The display label goes into titles and the
 * permissions text, but the lookups use the key as it was given.
 */
import { PLATFORM_HELP_URLS } from '../../../config/outsideAddresses';
import type { StudioNotice } from '../../runtime';
import { platformLabel } from './catalogue';

/**
 * The link's address is kept apart from its title, in `PLATFORM_HELP_URLS`. A platform added to
 * `DISCLAIMERS` needs an entry there under the same key for its link to have a target.
 */
type Disclaimer = { text: string; linkTitle: string };

const criteriaText = (platform: string) =>
  `We've detected that you don't meet ${platform}'s criteria for going live on this Profile/Page that you chose. If you want to livestream to this Profile/Page, you have to meet the conditions first. Please read the conditions provided by ${platform} to get approval.`;

const DISCLAIMERS: Record<string, Disclaimer> = {
  linkedin: {
    text: 'We recognize that your account currently does not have the capability to live stream on Linkedin. If you want to livestream on Linkedin you need to get approval first. Please follow the instructions provided by LinkedIn to get approval.',
    linkTitle: 'LinkedIn Instructions',
  },
  facebook: { text: criteriaText('Facebook'), linkTitle: 'Facebook Help Center' },
  youtube: {
    text: "We recognize that your account currently does not have the capability to live stream on YouTube. You can do this by going to the link below and following the instructions there. Once you're approved you'll be able to start livestreaming on YouTube.",
    linkTitle: 'YouTube Verification',
  },
  tiktok: {
    text: 'Please ensure that you have granted the necessary permissions to allow streaming on TikTok.',
    linkTitle: 'TikTok Developer Documentation',
  },
  instagram: { text: criteriaText('Instagram'), linkTitle: 'Instagram Help Center' },
};

/**
 * The empty line inside the template is part of the text and separates its two paragraphs.
 */
const permissionsText = (label: string) =>
  `It looks like you haven't granted all of the permissions requested for ${label}. Please be aware that full access to these permissions is necessary in order to provide you with the complete functionality of our application. Without these permissions, certain features may be limited or unavailable.

If you have any questions or need assistance, please reach out to our support team. Thank you for your understanding.`;

/** The notice that says why the platform does not let this account go live, with a link to its instructions. */
export const getPlatformDisclaimerProps = (platform: string, missingScopes: readonly string[] = []): StudioNotice => {
  const label = platformLabel(platform);
  const acceptText = 'Got it';
  // This comes before the lookup, so it also answers for platforms without a text of their own.
  // With one missing scope for `youtube`, the notice is about permissions and carries no link. The
  // scopes themselves are not listed in it.
  if (missingScopes.length > 0) return { title: 'Regarding Permissions', text: permissionsText(label), acceptText };
  const known = DISCLAIMERS[platform];
  const title = `${label} Disclaimer`;
  if (!known) return { title, text: 'This destination is not allowed to stream right now.', acceptText };
  // The spread supplies `text` and `linkTitle`, which complete the notice together with the
  // address.
  return { title, ...known, link: PLATFORM_HELP_URLS[platform], acceptText };
};
