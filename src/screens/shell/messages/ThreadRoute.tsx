/*
 * Feeds the Thread route's params to ThreadScreen as its props and writes a change of channel back
 * into them, so the route is the one holder of the channel on show.
 */
import { useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp, StackScreenProps } from '@react-navigation/stack';
import type { MessagesParams } from '../../../routes/routes';
import { ThreadScreen } from './ThreadScreen';

type ThreadProps = StackScreenProps<MessagesParams, 'Thread'>;

/** A learner's thread as a page of its own. */
export function ThreadRoute() {
  const navigation = useNavigation<StackNavigationProp<MessagesParams, 'Thread'>>();
  const { params } = useRoute<ThreadProps['route']>();
  return (
    <ThreadScreen
      {...params}
      onChangeChannel={(channel) => navigation.setParams({ channel })}
      onBack={navigation.goBack}
    />
  );
}
