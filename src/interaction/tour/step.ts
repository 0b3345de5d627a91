/** One step of the guided tour, as the page lists it. What a step leaves out is off. */
export interface QTOneStateModel {
  readonly id?: number;
  readonly title?: string;
  /** Left out for hands that press with a finger, or with anything else. */
  readonly mouseOnly?: boolean;
  readonly touchOnly?: boolean;
  /** The step is done on the page's controls; else on the map. */
  readonly onMenu?: boolean;
  /** On the map: what is framed (see `ZONES`). */
  readonly zoneType?: string;
  /** On controls: what is framed. For the zone "topic" its text; "reset" takes the view back to its start. */
  readonly zoneSelector?: string;
  /** Makes the frame smaller; see `padMe`. */
  readonly zonePadding?: string;
  /** The events that do the step, joined by commas; or "timer", "activate" (a tab) and "pickcolor". */
  readonly commandName: string;
  /** Events that may reach the map all the same. */
  readonly commandPass?: string;
  /** On controls: what gets the event. On the map: "only", or one of `TEXT_STEPS`. For a timer: its milliseconds. */
  readonly commandSelector?: string;
  /** Its events count outside the frame too. */
  readonly commandHitAnywhere?: boolean;
  /** Each ";" begins a new line. */
  readonly description?: string;
  /** Where the balloon sits against the frame. */
  readonly direction?: string;
}

export const TEXT_STEPS = {
  /** The user types a text. */
  k_CmdIsUserInput: '|Is|userInput',
  /** After the step the text of the selected topic can be typed. */
  k_CmdGoUserInput: '|Go|userInput',
} as const;

export const isTimer = ({ commandName }: QTOneStateModel): boolean => commandName === 'timer';
export const isTextStep = ({ commandSelector }: QTOneStateModel): boolean =>
  commandSelector === TEXT_STEPS.k_CmdIsUserInput;
