// A stack navigator without looks, for tests of screens: every route of the stack is drawn, one after the other.
import { createNavigatorFactory, StackRouter, useNavigationBuilder } from '@react-navigation/native';
import type { ComponentType, ReactNode } from 'react';

interface PlainStackNavigator {
  readonly Navigator: (props: { children: ReactNode }) => ReactNode;
  readonly Screen: (props: { name: string; component: ComponentType }) => ReactNode;
}

function PlainStack(props: { children: ReactNode }) {
  const { state, descriptors, NavigationContent } = useNavigationBuilder(StackRouter, props as never);
  return (
    <NavigationContent>{state.routes.map((route) => descriptors[route.key]?.render())}</NavigationContent>
  );
}

export const createPlainStack = createNavigatorFactory(
  PlainStack as never,
) as unknown as () => PlainStackNavigator;
