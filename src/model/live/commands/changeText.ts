import { Point } from '../../../foundation/point.ts';
import { TRMainNameEnum, TRMethodAliasEnum } from '../../properties/edits.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import { edit } from '../edit.ts';
import type { PTopic } from '../items/topic.ts';

/**
 * Gives a topic the text that the user has typed. Topics grow to the right; one on the left of its parent then moves
 * away by as much, so as not to run into the parent.
 */
export function changeText(topic: PTopic, text: string): void {
  edit(topic.map, TRMainNameEnum.property_Change_Topic_Text, (step) => {
    const { box, isNormalTopic, pTarent } = topic;
    const { right } = box.rect;
    const isLeft = isNormalTopic && pTarent && right <= pTarent.box.center.x;
    topic.text.changeValue(text);
    const growth = Math.trunc(box.rect.right - right);
    if (!isLeft || growth === 0) return;
    const before = box.center;
    box.setCenter(before.minus(new Point(growth, 0)));
    const values = [before, PMoveTypeEnum.onlyMe, box.center].map(String);
    step.addMethod(topic, values, TRMethodAliasEnum.method_Switch_Topic_Position);
  });
}
