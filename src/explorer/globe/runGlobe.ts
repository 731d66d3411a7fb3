// Keeps the globe drawn: it turns, follows the pointer, and rests where nobody sees it.
import { clock } from '../../platform/clock';
import { wantsStillness } from '../../ui/appearance';
import { type Colours, drawGlobe, type Net, netOf } from './drawGlobe';
import { type Camera, isPlaced, placeNames, pointAt, type Sight, smoothstep, viewOf } from './globeModel';
import type { GlobeLabel, GlobeNode } from './NetworkGlobe';
import { Steering } from './Steering';

export interface GlobeInputs {
  nodes: readonly GlobeNode[];
  /** In the order of their elements. */
  labels: readonly GlobeLabel[];
  activeId: string | undefined;
  /** The node under the pointer, and where it stands; undefined when there is none any more. */
  onHover: (id: string | undefined, at?: { x: number; y: number }) => void;
  /** Somebody pressed a node, or the globe beside all nodes. */
  onSelect: (id: string | undefined) => void;
}

export interface Globe {
  /** What it shows has changed. */
  update: (inputs: GlobeInputs) => void;
  /** A block has come. */
  flash: () => void;
  isSeen: () => boolean;
  stop: () => void;
}

/** While nobody turns it. */
const FRAME_MS = 1_000 / 30;
/** Frames come a little early or late. */
const TOLERANCE_MS = 4;
const LONGEST_STEP_S = 0.05;
const REACH_PX = { mouse: 12, touch: 24 };
const MOST_RATIO = 2;

export function runGlobe(canvas: HTMLCanvasElement, names: HTMLElement, first: GlobeInputs): Globe | undefined {
  const context = canvas.getContext('2d');
  if (!context) return undefined; // the rest of the page works without
  const still = wantsStillness();
  const colours = readColours(canvas);
  const steering = new Steering();
  steering.view = viewOf([{ lat: 0, lon: 0 }]);
  const ended = new AbortController();
  const { signal } = ended;

  let inputs = first;
  let net: Net = { nodes: [], arcs: [] };
  let size = { width: 0, height: 0 };
  let halves: readonly number[] = [];
  let sights: readonly Sight[] = [];
  let pointer: { x: number; y: number; reach: number } | undefined;
  let hovered: string | undefined;
  let isSeen = false;
  let isTurned = false;
  let isDue = true;
  let request = 0;
  let drawnMs = 0;
  let blockMs = -Infinity;

  /** Draws soon, and goes on for as long as something moves. */
  function wake(): void {
    isDue = true;
    if (isSeen && !request) request = requestAnimationFrame(frame);
  }

  function frame(): void {
    request = 0;
    const now = clock.pageNow();
    const isMoved = steering.isHeld || steering.isSwinging;
    if (isDue || isMoved || now - drawnMs >= FRAME_MS - TOLERANCE_MS) {
      steering.advance(Math.min(LONGEST_STEP_S, (now - drawnMs) / 1_000), still || pointer !== undefined);
      drawnMs = now;
      isDue = false;
      draw(now);
    }
    if (!still || isMoved) request ||= requestAnimationFrame(frame);
  }

  function draw(timeMs: number): void {
    const { activeId } = inputs;
    const scene = { net, view: steering.view, ...size, timeMs, blockMs, activeId: hovered ?? activeId, still };
    const seen = drawGlobe(context!, colours, scene);
    sights = seen.nodes;
    moveNames(seen.camera);
    if (pointer && !steering.isHeld) hover(nodeAt(pointer));
  }

  function moveNames(camera: Camera): void {
    const shown = inputs.labels.map((label, place) => {
      const at = isPlaced(label) ? camera.see(pointAt(label.lat, label.lon)) : BEHIND;
      return { at, half: halves[place] ?? 0, count: label.count };
    });
    for (const [place, name] of placeNames(shown, sights, size.width, size.height).entries()) {
      const element = names.children[place] as HTMLElement | undefined;
      if (!element) continue;
      element.style.opacity = name ? name.opacity.toFixed(2) : '0';
      if (name) element.style.transform = `translate(${(name.x - halves[place]!).toFixed(1)}px, ${(name.y - 8).toFixed(1)}px)`;
    }
  }

  function nodeAt({ x, y, reach }: { x: number; y: number; reach: number }): string | undefined {
    const near = net.nodes
      .map(({ id }, place) => ({ id, away: Math.hypot(sights[place]!.x - x, sights[place]!.y - y), sight: sights[place]! }))
      .filter(({ away, sight }) => away <= reach && smoothstep(-0.05, 0.35, sight.facing) > 0.45);
    return near.sort((a, b) => a.away - b.away)[0]?.id;
  }

  function hover(id: string | undefined): void {
    if (id === hovered) return;
    hovered = id;
    canvas.style.cursor = id ? 'pointer' : '';
    const sight = sights[net.nodes.findIndex((node) => node.id === id)];
    inputs.onHover(id, sight && { x: sight.x, y: sight.y });
    wake();
  }

  function fit(): void {
    const { clientWidth: width, clientHeight: height } = canvas;
    if (width === 0 || height === 0) return;
    const ratio = Math.min(devicePixelRatio || 1, MOST_RATIO);
    size = { width, height };
    canvas.width = width * ratio;
    canvas.height = height * ratio;
    context!.setTransform(ratio, 0, 0, ratio, 0, 0);
    measure();
    draw(clock.pageNow()); // a canvas that changes its size is empty
    wake();
  }

  function measure(): void {
    halves = Array.from(names.children, (element) => ((element as HTMLElement).offsetWidth || 80) / 2);
  }

  function listen<Name extends keyof HTMLElementEventMap>(name: Name, hear: (event: HTMLElementEventMap[Name]) => void): void {
    canvas.addEventListener(name, (event) => {
      hear(event);
      wake();
    }, { signal });
  }
  const touchOf = ({ clientX, clientY, timeStamp }: PointerEvent) => ({ x: clientX, y: clientY, timeMs: timeStamp });
  const follow = ({ offsetX, offsetY, pointerType }: PointerEvent) => {
    pointer = { x: offsetX, y: offsetY, reach: pointerType === 'mouse' ? REACH_PX.mouse : REACH_PX.touch };
  };
  listen('pointerdown', (event) => {
    if (event.button !== 0) return;
    follow(event);
    hover(nodeAt(pointer!)); // a finger points at nothing before it presses
    canvas.setPointerCapture(event.pointerId);
    steering.press(touchOf(event));
    canvas.style.cursor = 'grabbing';
  });
  listen('pointermove', (event) => {
    follow(event);
    if (steering.isHeld) steering.drag(touchOf(event), size.width, size.height);
    else hover(nodeAt(pointer!));
  });
  listen('pointerup', (event) => {
    canvas.style.cursor = hovered ? 'pointer' : '';
    if (steering.release(event.timeStamp)) inputs.onSelect(hovered);
  });
  // The browser scrolls the page instead.
  listen('pointercancel', (event) => void steering.release(event.timeStamp));
  listen('pointerleave', () => {
    pointer = undefined;
    hover(undefined);
  });

  const sizes = new ResizeObserver(fit);
  sizes.observe(canvas);
  const places = new IntersectionObserver(([entry]) => {
    isSeen = entry!.isIntersecting;
    if (isSeen) wake();
    else rest();
  });
  places.observe(canvas);
  function rest(): void {
    cancelAnimationFrame(request);
    request = 0;
  }

  function takeNodes(): void {
    net = netOf(inputs.nodes);
    sights = net.nodes.map(() => BEHIND); // until they are drawn
    const placed = inputs.nodes.filter(isPlaced);
    if (isTurned || placed.length === 0) return;
    steering.view = viewOf(placed);
    isTurned = true;
  }
  takeNodes();

  return {
    update(next) {
      const before = inputs;
      inputs = next;
      if (next.nodes !== before.nodes) takeNodes();
      if (next.labels !== before.labels) measure();
      wake();
    },
    flash() {
      blockMs = clock.pageNow();
      wake();
    },
    isSeen: () => isSeen && !document.hidden,
    stop() {
      ended.abort();
      sizes.disconnect();
      places.disconnect();
      rest();
    },
  };
}

const BEHIND: Sight = { x: 0, y: 0, z: -1, facing: -1 };

function readColours(element: Element): Colours {
  const style = getComputedStyle(element);
  const [text = '', page = '', ember = ''] = ['--text', '--page', '--ember'].map((name) => style.getPropertyValue(name).trim());
  return { text, page, ember };
}
