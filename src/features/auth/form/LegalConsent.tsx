/*
 * Offers the checkbox for agreeing to the terms and the privacy policy, with links to both in its
 * label. The parent holds the answer; nothing is stored here.
 */
import type { ReactNode } from 'react';
import { PRIVACY_URL, TERMS_URL } from '../../../config/outsideAddresses';
import { Checkbox } from '../../../ui';

/**
 * Opens in a new tab, so a half-filled form stays as it is. With `noreferrer` the other page gets
 * neither the address of this one nor access to its window.
 */
export const OutsideLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <a className="link" href={to} target="_blank" rel="noreferrer">
    {children}
  </a>
);

type LegalConsentProps = { accepted: boolean; setAccepted: (accepted: boolean) => void };

export const LegalConsent = ({ accepted, setAccepted }: LegalConsentProps) => (
  <Checkbox
    label={
      <span>
        I agree to the <OutsideLink to={TERMS_URL}>Terms</OutsideLink> and{' '}
        <OutsideLink to={PRIVACY_URL}>Privacy Policy</OutsideLink>
      </span>
    }
    isChecked={accepted}
    onChange={setAccepted}
  />
);
