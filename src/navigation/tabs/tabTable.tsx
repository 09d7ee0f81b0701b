// The tabs in their order: stack, names and icons. Home and Messages come and go with their features.
import type { ComponentType } from 'react';
import type { TabName } from '../../routes/routes';
import { HomeStack } from '../stacks/HomeStack';
import { MessagesStack } from '../stacks/MessagesStack';
import { SessionsStack } from '../stacks/SessionsStack';
import { SettingsStack } from '../stacks/SettingsStack';
import { StudentsStack } from '../stacks/StudentsStack';
import { HomeBadge, MessagesBadge, SettingsBadge } from './tabBadges';

export interface TabEntry {
  readonly name: TabName;
  readonly stack: ComponentType;
  readonly label: string;
  readonly testID: string;
  /** The glyph of the selected tab; the others show its outline. */
  readonly icon: string;
  readonly badge?: ComponentType;
}

export const TABS: readonly TabEntry[] = [
  { name: 'HomeTab', stack: HomeStack, label: 'Home', testID: 'tab-home', icon: 'home', badge: HomeBadge },
  { name: 'SessionsTab', stack: SessionsStack, label: 'Sessions', testID: 'tab-sessions', icon: 'calendar' },
  { name: 'StudentsTab', stack: StudentsStack, label: 'Learners', testID: 'tab-learners', icon: 'people' },
  {
    name: 'MessagesTab',
    stack: MessagesStack,
    label: 'Messages',
    testID: 'tab-messages',
    icon: 'chatbubbles',
    badge: MessagesBadge,
  },
  {
    name: 'SettingsTab',
    stack: SettingsStack,
    label: 'Settings',
    testID: 'tab-settings',
    icon: 'settings',
    badge: SettingsBadge,
  },
];
