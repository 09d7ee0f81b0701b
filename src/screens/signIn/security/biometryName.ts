import { biometryIconName, biometryLabel } from '../../../services/auth/unlock/biometryTexts';

type BiometryType = Parameters<typeof biometryLabel>[0];

/** As it stands at the head of a button or a title. */
export function biometryName(
  type: BiometryType,
  unknown = 'Biometrics',
): { readonly label: string; readonly icon: string } {
  return { label: type ? biometryLabel(type) : unknown, icon: biometryIconName(type) };
}
