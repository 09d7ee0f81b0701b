import { StyleSheet } from 'react-native';

const RADIUS = 12;

/** Rounds the first and the last row of a virtualised list whose rows together make a card. */
export const cardCorners = StyleSheet.create({
  top: { borderTopLeftRadius: RADIUS, borderTopRightRadius: RADIUS },
  bottom: { borderBottomLeftRadius: RADIUS, borderBottomRightRadius: RADIUS },
});
