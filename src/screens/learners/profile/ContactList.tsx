// The people to call about a learner.
import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { openExternalUrl } from '../../../ground/platform/openExternalUrl';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { normalizePersonName } from './careTeamEntries';
import type { ProfileContact } from './useProfileData';

export interface ContactListProps {
  /**
   * Shown in the order given; the keys must be unique within the list.
   */
  readonly contacts: readonly ProfileContact[];
  /** Marks the first contact of this name. */
  readonly primaryContactName: string | null;
}

/**
 * Returns the rows without a wrapper, and nothing visible for an empty list, so the caller may
 * render it when only the further guardian fields have something to show.
 */
export function ContactList({ contacts, primaryContactName }: ContactListProps) {
  const palette = usePalette();
  // Names are compared in normalized form, so "Stone, Rita" is found by "Rita Stone". A contact
  // without a title is passed over, and without a primary name no contact is marked.
  const primary =
    primaryContactName &&
    contacts.find(
      ({ title }) => title && normalizePersonName(title) === normalizePersonName(primaryContactName),
    );
  // The separator belongs to the row below it, which is why the first row has none: three contacts
  // get two lines.
  return contacts.map((contact, index) => {
    const { key, title, phone, email } = contact;
    // Compares the object and not the name, so a second contact of the same name stays unmarked.
    // "Mother" becomes "Mother · Primary contact"; with neither part the text is empty and its
    // line is left out.
    const subtitle = [contact.subtitle, contact === primary && 'Primary contact'].filter(Boolean).join(' · ');
    return (
      <Fragment key={key}>
        {index > 0 ? <ProfileRowSeparator /> : null}
        <View>
          {title ? <Text style={[typography.headline, { color: palette.text }]}>{title}</Text> : null}
          {subtitle ? (
            <Text style={[typography.subhead, { color: palette.textSecondary }]}>{subtitle}</Text>
          ) : null}
          {phone ? (
            <ContactActionRow
              icon="call-outline"
              text={phone}
              label={contact.callLabel}
              onPress={() => void call(phone)}
            />
          ) : null}
          {email ? (
            <ContactActionRow
              icon="mail-outline"
              text={email}
              label={contact.emailLabel}
              onPress={() => void writeMail(email)}
            />
          ) : null}
        </View>
      </Fragment>
    );
  });
}

/**
 * Takes its colour from the palette at render time, so it can't be part of the static styles
 * below.
 */
export function ProfileRowSeparator() {
  const { separator } = usePalette();
  return <View style={{ height: StyleSheet.hairlineWidth, backgroundColor: separator }} />;
}

interface ContactActionRowProps {
  readonly icon: string;
  readonly text: string;
  /**
   * Read out by a screen reader in place of `text`, so that one hears whom the button reaches and
   * not just a number or an address.
   */
  readonly label: string;
  readonly onPress: () => void;
}

/**
 * Draws one way to reach a contact. The caller renders it only when the phone number or the
 * address exists.
 */
function ContactActionRow({ icon, text, label, onPress }: ContactActionRowProps) {
  const palette = usePalette();
  return (
    <Touchable accessibilityRole="button" accessibilityLabel={label} onPress={onPress} style={styles.action}>
      <Icon name={icon} size={18} color={palette.primaryTextStrong} />
      <Text style={[typography.body, styles.actionText, { color: palette.primaryTextStrong }]}>{text}</Text>
    </Touchable>
  );
}

/**
 * The number goes into the link as it was recorded. It is repeated in the failure message, so that
 * it can still be dialled by hand on a device that can't place calls.
 */
const call = (phone: string): Promise<void> =>
  openExternalUrl(`tel:${phone}`, {
    failureTitle: 'Unable to Start Call',
    failureMessage: `Please dial ${phone} from your phone.`,
  });

/**
 * Works like `call`: the failure message carries the address, for use in another mail app.
 */
const writeMail = (address: string): Promise<void> =>
  openExternalUrl(`mailto:${address}`, {
    failureTitle: 'Unable to Open Mail',
    failureMessage: `Please email ${address} from your mail app.`,
  });

/**
 * `flexShrink` lets a long mail address wrap beside its icon where it would otherwise run out of
 * the row.
 */
const styles = StyleSheet.create({
  action: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 36 },
  actionText: { flexShrink: 1 },
});
