// Elements that ask for their layout are measured against their parent alone. The framework walks up the whole page for each
// of them, twice: a list of 200 rows then costs more time to measure than to draw.
import { UIManager } from 'react-native';

type OnMeasured = (x: number, y: number, width: number, height: number, pageX: number, pageY: number) => void;

type Measure = (element: HTMLElement, onMeasured: OnMeasured) => void;

export function measureQuickly(): void {
  const framework = UIManager as unknown as { measure: Measure };
  const measureByPage = framework.measure;
  framework.measure = (element, onMeasured) => {
    if (!element?.parentElement) return measureByPage(element, onMeasured);
    // Callers count on an answer after their own work.
    setTimeout(() => {
      const parent = element.parentElement;
      if (!element.isConnected || !parent) return;
      const place = placeInParent(element, parent);
      if (!place) return measureByPage(element, onMeasured);
      const { left, top } = element.getBoundingClientRect();
      onMeasured(place.x, place.y, element.offsetWidth, element.offsetHeight, left, top);
    }, 0);
  };
}

/** Null where neither of the two is placed by the other or by the same element. */
function placeInParent(element: HTMLElement, parent: HTMLElement): { x: number; y: number } | null {
  const { offsetParent, offsetLeft, offsetTop } = element;
  if (offsetParent === parent) {
    return {
      x: offsetLeft + parent.clientLeft - parent.scrollLeft,
      y: offsetTop + parent.clientTop - parent.scrollTop,
    };
  }
  if (!offsetParent || offsetParent !== parent.offsetParent) return null;
  return { x: offsetLeft - parent.offsetLeft, y: offsetTop - parent.offsetTop };
}
