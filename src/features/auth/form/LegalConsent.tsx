import type { ReactNode } from 'react';
import { PRIVACY_URL, TERMS_URL } from '../../../config/outsideAddresses';

export const OutsideLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <a className="link" href={to} target="_blank" rel="noreferrer">
    {children}
  </a>
);

type LegalConsentProps = { accepted: boolean; setAccepted: (accepted: boolean) => void; error?: string };

export const LegalConsent = ({ accepted, setAccepted, error = '' }: LegalConsentProps) => (
  <div className="field">
    <label className="consent">
      <input
        type="checkbox"
        name="legalConsentAccepted"
        checked={accepted}
        aria-invalid={error !== '' || undefined}
        aria-describedby="consent-error"
        onChange={(event) => setAccepted(event.currentTarget.checked)}
      />
      <span>
        I agree to the <OutsideLink to={TERMS_URL}>Terms</OutsideLink> and{' '}
        <OutsideLink to={PRIVACY_URL}>Privacy Policy</OutsideLink>
      </span>
    </label>
    <span className="field__error" id="consent-error" role="status">
      {error}
    </span>
  </div>
);
