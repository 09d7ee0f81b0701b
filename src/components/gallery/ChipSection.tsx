/*
 * Shows the small marks that stand beside names, rows and fields: status chips, avatars, letter
 * badges, unread marks and counters. All of it is fixed sample data without state or handlers;
 * only the palette changes what is drawn. The samples vary one thing at a time, such as the size,
 * the colour or the busy state, so that neighbours can be compared. The last avatar is given
 * nothing at all, to show what remains without a name.
 */
import { View } from 'react-native';
import { channelColors } from '../../ground/theme/themeTokens';
import { AbcStateChip } from '../display/AbcStateChip';
import { Avatar } from '../display/Avatar';
import { LetterBadge } from '../display/LetterBadge';
import { StatusChip } from '../display/StatusChip';
import { CharacterCounter } from '../fields/CharacterCounter';
import { RequiredMark } from '../fields/RequiredMark';
import { UnreadCommentBadge, UnreadCommentsDot } from '../headers/unreadComments';
import { usePalette } from '../hooks/usePalette';
import { LockIcon } from '../icons/LockIcon';
import { GallerySection, Sample } from './GallerySection';

export function ChipSection() {
  // The accents and badge colours are taken from here and follow the scheme. The channel colour of
  // the largest avatar is read from the light set instead, so it stays the same in both schemes.
  const palette = usePalette();
  // The two counters show both sides of the limit's edge: 42 of 80 with room left, and 80 of 80
  // with none.
  return (
    <GallerySection title="Chips, badges and avatars">
      <Sample name="StatusChip" onLight>
        <StatusChip label="In progress" accent={palette.statusInProgress} />
        <StatusChip label="Ready to submit" accent={palette.statusReadyToSubmit} />
        <StatusChip label="Validating" accent={palette.statusValidating} busy />
        <StatusChip label="Declined" accent={palette.statusDeclined} small />
      </Sample>
      <Sample name="Avatar">
        <View style={{ flexDirection: 'row', alignItems: 'center', gap: 12 }}>
          <Avatar name="Ada Lovelace" size={24} />
          <Avatar name="Grace Hopper" color={palette.statusScheduled} />
          <Avatar name="Alan Turing" size={56} channelColor={channelColors.light.care.fill} />
          <Avatar />
        </View>
      </Sample>
      <Sample name="AbcStateChip, LetterBadge">
        <View style={{ flexDirection: 'row', alignItems: 'center', gap: 12 }}>
          <AbcStateChip state="collecting" />
          <AbcStateChip state="pending-review" />
          <LetterBadge letter="A" theme={palette} color={palette.abcAntecedentFill} />
          <LetterBadge letter="C" theme={palette} color={palette.abcConsequenceFill} size={32} />
        </View>
      </Sample>
      <Sample name="Marks">
        <View style={{ flexDirection: 'row', alignItems: 'center', gap: 12 }}>
          <UnreadCommentBadge />
          <UnreadCommentsDot />
          <RequiredMark />
          <LockIcon size={16} />
          <CharacterCounter length={42} maxLength={80} />
          <CharacterCounter length={80} maxLength={80} />
        </View>
      </Sample>
    </GallerySection>
  );
}
