/*
 * Shows the connected account that a stream key belongs to and keeps the choice in the shared
 * destination draft. The account is worked out from the draft's id and the connected accounts of
 * this platform; an effect writes it back when the two differ. The setup page reads the same draft
 * to decide whether its form is valid.
 */
import { useEffect } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button, Select } from '../../../ui';
import { useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { platformLabel } from '../platforms/catalogue';
import { Picture } from '../platforms/Picture';
import { platformMark } from '../platforms/PlatformIcon';
import { PlatformAccountActions } from './PlatformAccountActions';
import { accountDisplayName, accountHandle, accountPicture } from './readableNames';

/** Selects the account for a stream key of Instagram or TikTok. It must be connected here. */
export const RtmpAccount = ({ platform, onConnect }: { platform: string; onConnect: () => void }) => {
  const allAccounts = useStudio((state) => state.platformAccounts);
  const chosenId = useStudio((state) => state.destinationDraft.accountId);
  const { updateDestinationDraft } = useDestinations().actions;
  const accounts = allAccounts.filter((account) => account.platform === platform);
  // An id from another platform, or of an account that is gone, finds nothing here, so the first
  // account of this platform stands in. With no accounts this is undefined and the bar offers to
  // connect one.
  const account = accounts.find(({ accountId }) => accountId === chosenId) ?? accounts[0];
  const accountId = account?.accountId;
  // The setup page compares the draft's id with the connected accounts and knows nothing of the
  // fallback above. Without this write, the form would show an account and still count as invalid.
  // Once both ids are equal the condition is false, so the effect does not repeat.
  useEffect(() => {
    if (accountId && accountId !== chosenId) updateDestinationDraft({ accountId });
  }, [accountId, chosenId, updateDestinationDraft]);

  const name = platformLabel(platform);
  const handle = account && accountHandle(account);
  // The handle can be an empty string, so "||" is needed here; "??" would leave the line blank.
  const subtitle = account ? handle || `Connected ${name} account` : 'Connect an account to continue';
  return (
    <>
      <div className="hub__bar">
        <Picture address={account ? accountPicture(account) : ''} otherwise={platformMark(platform)} />
        <div className="grow">
          <p className="cut">{account ? accountDisplayName(account, name) : 'No connected account'}</p>
          <p className="note cut">{subtitle}</p>
        </div>
        {account ? (
          <PlatformAccountActions account={account} platformName={name} onAddAnother={onConnect} />
        ) : (
          <Button disabled={!readStudioCapabilities().platformAccountConnection} onClick={onConnect}>
            Connect account
          </Button>
        )}
      </div>
      {accounts.length > 1 && (
        <Select
          label={`Configure ${name} account`}
          hideLabel
          value={accountId ?? ''}
          options={accounts.map((each, index) => ({
            value: each.accountId,
            label: [accountDisplayName(each, name, `${name} ${index + 1}`), accountHandle(each)]
              .filter(Boolean)
              .join(' · '),
          }))}
          onChange={(next) => updateDestinationDraft({ accountId: next })}
        />
      )}
    </>
  );
};
