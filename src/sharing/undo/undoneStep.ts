import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { TopicPlaces } from '../places/topicPlaces.ts';
import type { CollectedStep } from '../readStep.ts';
import type { SharedValues } from '../values.ts';
import type { PlaceHistory } from './placeHistory.ts';

/** An undo or redo as this map shows it, before `planUndo` decides what of it is sent. */
export interface UndoneStep extends CollectedStep {
  /** Topics that may have moved. */
  readonly moved: ReadonlySet<Topic>;
}

/** What decisions about such a step depend on. */
export interface UndoParts {
  readonly map: MindMap;
  readonly values: SharedValues;
  readonly page: string;
  readonly places: TopicPlaces;
  readonly placeHistory: PlaceHistory;
}
