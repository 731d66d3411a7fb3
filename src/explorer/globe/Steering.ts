// Turns the globe: by hand, by the swing that a hand gives it, and slowly by itself.
import { type View, within } from './globeModel';

/** Radians for a drag across the whole globe. */
const YAW_GAIN = 5;
const PITCH_GAIN = 3;
const MOST_PITCH = 1.1;
/** Radians a second. */
const MOST_SPIN = 9;
const LEAST_SPIN = 0.01;
const IDLE_TURN = 0.06;
/** What is left of a swing after a second. */
const DECAY = 0.025;
/** Whoever rests so long before letting go wants it to stand. */
const HOLD_MS = 90;
/** A press that moves less is a tap. */
const TAP_PX = 2;

export interface Touch {
  x: number;
  y: number;
  timeMs: number;
}

export class Steering {
  view: View = { yaw: 0, pitch: 0 };
  #last: Touch | undefined;
  #moved = false;
  #spin: View = { yaw: 0, pitch: 0 };

  get isHeld(): boolean {
    return this.#last !== undefined;
  }

  get isSwinging(): boolean {
    return Math.max(Math.abs(this.#spin.yaw), Math.abs(this.#spin.pitch)) > LEAST_SPIN;
  }

  press(touch: Touch): void {
    this.#last = touch;
    this.#moved = false;
    this.#spin = { yaw: 0, pitch: 0 };
  }

  /** `width` and `height`: of the globe on screen. */
  drag(touch: Touch, width: number, height: number): void {
    if (!this.#last) return;
    const [dx, dy] = [touch.x - this.#last.x, touch.y - this.#last.y];
    if (Math.abs(dx) + Math.abs(dy) > TAP_PX) this.#moved = true;
    const turn = { yaw: (dx / Math.max(1, width)) * YAW_GAIN, pitch: (dy / Math.max(1, height)) * PITCH_GAIN };
    const seconds = Math.max(1, touch.timeMs - this.#last.timeMs) / 1_000;
    const spin = (name: 'yaw' | 'pitch') => within(MOST_SPIN, 0.55 * this.#spin[name] + (0.45 * turn[name]) / seconds);
    this.#spin = { yaw: spin('yaw'), pitch: spin('pitch') };
    this.#turn(turn);
    this.#last = touch;
  }

  /** Whether it was a tap. */
  release(timeMs: number): boolean {
    const held = this.#last;
    this.#last = undefined;
    if (!held || timeMs - held.timeMs > HOLD_MS) this.#spin = { yaw: 0, pitch: 0 };
    return held !== undefined && !this.#moved;
  }

  /** `rests`: does not turn by itself. */
  advance(seconds: number, rests: boolean): void {
    if (this.isHeld) return;
    if (this.isSwinging) {
      this.#turn({ yaw: this.#spin.yaw * seconds, pitch: this.#spin.pitch * seconds });
      const left = DECAY ** seconds;
      this.#spin = { yaw: this.#spin.yaw * left, pitch: this.#spin.pitch * left };
    } else if (!rests) {
      this.#turn({ yaw: IDLE_TURN * seconds, pitch: 0 });
    }
  }

  #turn({ yaw, pitch }: View): void {
    this.view = { yaw: this.view.yaw + yaw, pitch: within(MOST_PITCH, this.view.pitch + pitch) };
  }
}
