/** The most that can be added to a map at once: more would block the page for minutes. */
const MAX_TOPICS = 50_000;
const MAX_LETTERS = 5_000_000;

/** Thrown when too much would be added at once. Its message is shown to the user. */
export class TooMuch extends Error {}

/** Throws `TooMuch` if these are too many topics or too long texts. To call before the map is changed. */
export function checkAmount(topics: Iterable<{ readonly text?: string | undefined }>): void {
  let [count, letters] = [0, 0];
  for (const { text = '' } of topics) {
    count++;
    letters += text.length;
  }
  const inWords = (most: number) => most.toLocaleString('en');
  if (count > MAX_TOPICS)
    throw new TooMuch(
      `These are ${inWords(count)} topics. A map takes ${inWords(MAX_TOPICS)} at once at most.`,
    );
  if (letters > MAX_LETTERS)
    throw new TooMuch(`The texts are too long. A map takes ${inWords(MAX_LETTERS)} letters at once at most.`);
}
