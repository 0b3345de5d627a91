import type { MindMap } from '../../model/live/map.ts';
import { MapDisplay } from '../mapDisplay.ts';

/** Watches a map from now on. The returned function reads a value as a frame shows it: `shown(() => topic.box.center)`. */
export function shownOf(map: MindMap): <T>(ask: () => T) => T {
  const display = new MapDisplay(map);
  return <T>(ask: () => T) => {
    const answers: T[] = [];
    display.draw(() => answers.push(ask()));
    return answers[0] as T; // `draw` has called the function once
  };
}
