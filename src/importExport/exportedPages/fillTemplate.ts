/** The placeholders in the templates of exported pages, and how they are filled. */

/** Around the names of long content; short texts stand between "!~" and "~!". */
const DELIMITER = '~!@#$%^&*`~';

const PLACE = /!~(\w+)~!|~!@#\$%\^&\*`~(\w+)~!@#\$%\^&\*`~/g;

/** The placeholder for long content, as templates contain it. */
export const payloadPlaceholder = (name: string): string => DELIMITER + name + DELIMITER;

/**
 * Replaces all placeholders in one pass, so that texts of users that look like a placeholder are left alone. Placeholders without
 * a text stay.
 */
export function fillTemplate(template: string, texts: Readonly<Record<string, string | undefined>>): string {
  return template.replace(
    PLACE,
    (place, short?: string, long?: string) => texts[short ?? long ?? ''] ?? place,
  );
}
