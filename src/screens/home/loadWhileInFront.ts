import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';

/**
 * For a home screen's focus: reads the lists, and has a caregivers' queue that the server can't tell asked for again until the
 * returned function is called.
 */
export function loadWhileInFront(): () => void {
  const { holdCaregiverRetries, load } = useHomeDashboardStore.getState();
  const release = holdCaregiverRetries();
  void load();
  return release;
}
