// Draws the globe on a 2-D canvas. Colours come from the tokens; every other value of its look stands here.
import { arcBetween, type Camera, cameraOf, discRadius, isPlaced, type Point, pointAt, type Sight, smoothstep, type View } from './globeModel';
import { LAND_POINTS } from './landPoints';
import type { GlobeNode } from './NetworkGlobe';

const LOOK = {
  /** Opacities of lines, all 1 px wide. */
  rim: 0.3,
  grid: 0.075,
  arc: 0.2,
  /** A dot of land: its side in pixels on a globe of radius 240, and its opacity at the rim and in the middle. */
  landSide: 1.5,
  land: [0.08, 0.44],
  /** How high an arc rises, by its angle. */
  lift: 0.14,
  /** The light that runs along an arc: share of its length, opacity, width. */
  light: { share: 0.09, opacity: 0.85, width: 1.25, ways: 0.22 },
  /** Radii in pixels. */
  peer: 2.5,
  own: 3.5,
  gap: 2,
  glow: 14,
  chosen: 9,
  /** Leaves the own node when a block arrives. */
  ring: { from: 4, to: 34, ms: 1_400 },
} as const;
const ARC_STEPS = 28;
/** Below this width, every second dot of land is enough. */
const NARROW_PX = 480;

const land = LAND_POINTS.map(([lat, lon]) => pointAt(lat, lon));
const thinLand = land.filter((_, place) => place % 2 === 0);
const grid = [-60, -30, 0, 30, 60]
  .map((lat) => Array.from({ length: 61 }, (_, place) => pointAt(lat, place * 6)))
  .concat(Array.from({ length: 12 }, (_, turn) => Array.from({ length: 31 }, (_, place) => pointAt(place * 6 - 90, turn * 30 - 180))));

export interface Net {
  nodes: readonly { id: string; isOwn: boolean; at: Point }[];
  arcs: readonly { line: readonly Point[]; at: (share: number) => Point }[];
}

/** Nodes without a place are left out; the first of the explorer's own is joined with all others. */
export function netOf(nodes: readonly GlobeNode[]): Net {
  const placed = nodes.filter(isPlaced);
  const own = placed.find(({ self }) => self);
  const spots = placed.map((node) => ({ id: node.id, isOwn: node === own, at: pointAt(node.lat, node.lon) }));
  const centre = spots.find(({ isOwn }) => isOwn);
  const arcs = spots
    .filter((spot) => centre && spot !== centre)
    .map((spot) => arcBetween(centre!.at, spot.at, LOOK.lift))
    .map((at) => ({ at, line: pointsOf(at, 0, 1, ARC_STEPS) }));
  return { nodes: spots, arcs };
}

export interface Scene {
  net: Net;
  view: View;
  width: number;
  height: number;
  timeMs: number;
  /** When the newest block came. */
  blockMs: number;
  activeId: string | undefined;
  /** Nothing moves by itself. */
  still: boolean;
}

export type Colours = Record<'text' | 'page' | 'ember', string>;

/** Gives what the camera sees, and where each node is. */
export function drawGlobe(c: CanvasRenderingContext2D, colours: Colours, scene: Scene): { camera: Camera; nodes: Sight[] } {
  const { net, view, width, height, timeMs, still } = scene;
  const camera = cameraOf(view, width, height);
  const disc = { x: width / 2, y: height / 2, radius: discRadius(Math.min(width, height)) };
  c.clearRect(0, 0, width, height);
  c.strokeStyle = c.fillStyle = colours.text;

  c.lineWidth = 1;
  c.globalAlpha = LOOK.rim;
  circle(c, disc, disc.radius);
  c.stroke();
  const lines = new Lines();
  for (const line of grid) addGrid(lines, camera, line);
  lines.draw(c);
  drawLand(c, camera, width, disc.radius);

  const arcs = new Lines();
  for (const { line } of net.arcs) addArc(arcs, disc, line.map(camera.see), () => LOOK.arc);
  arcs.draw(c);
  if (!still) {
    const { share, opacity, width: thickness, ways } = LOOK.light;
    const lights = new Lines();
    for (const [place, arc] of net.arcs.entries()) {
      const head = ((ways * timeMs) / 1_000 + place * 0.618) % 1;
      const strength = opacity * Math.sin(Math.PI * head);
      addArc(lights, disc, pointsOf(arc.at, Math.max(0, head - share), head, 6).map(camera.see), (part) => strength * part);
    }
    c.lineWidth = thickness;
    lights.draw(c);
  }
  const nodes = net.nodes.map(({ at }) => camera.see(at));
  for (const [place, node] of net.nodes.entries()) drawNode(c, colours, scene, node, nodes[place]!);
  return { camera, nodes };
}

function drawLand(c: CanvasRenderingContext2D, camera: Camera, width: number, radius: number): void {
  const side = Math.max(1.25, (LOOK.landSide * radius) / 240);
  const [rim, middle] = LOOK.land;
  const dot = camera.see(land[0]!);
  let last = -1;
  for (const point of width < NARROW_PX ? thinLand : land) {
    if (!camera.isInFront(point)) continue;
    const { x, y, facing } = camera.look(point, dot);
    // Neighbours are equally bright: the canvas need not be told each time.
    const opacity = Math.round((rim + (middle - rim) * smoothstep(0, 0.6, facing)) * 50) / 50;
    if (opacity !== last) c.globalAlpha = last = opacity;
    c.fillRect(x - side / 2, y - side / 2, side, side);
  }
}

function drawNode(c: CanvasRenderingContext2D, colours: Colours, scene: Scene, node: Net['nodes'][number], { x, y, facing }: Sight): void {
  const seen = smoothstep(-0.05, 0.35, facing);
  if (!seen) return;
  const at = { x, y };
  const radius = node.isOwn ? LOOK.own : LOOK.peer;
  c.globalAlpha = seen;
  c.fillStyle = colours.page;
  circle(c, at, radius + LOOK.gap);
  c.fill();
  c.fillStyle = node.isOwn ? colours.ember : colours.text;
  if (node.isOwn) {
    c.shadowColor = colours.ember;
    c.shadowBlur = LOOK.glow * devicePixelRatio;
  }
  circle(c, at, radius);
  c.fill();
  c.shadowBlur = 0;

  if (node.isOwn) {
    const { from, to, ms } = LOOK.ring;
    const share = scene.still ? 0.45 : (scene.timeMs - scene.blockMs) / ms;
    if (share < 1) {
      c.lineWidth = 1;
      c.strokeStyle = colours.ember;
      c.globalAlpha = seen * (1 - share) * 0.8;
      circle(c, at, from + (to - from) * share ** 0.8);
      c.stroke();
    }
  }
  if (node.id === scene.activeId) {
    c.lineWidth = 1.5;
    c.strokeStyle = colours.text;
    c.globalAlpha = seen;
    circle(c, at, LOOK.chosen);
    c.stroke();
  }
}

function circle(c: CanvasRenderingContext2D, { x, y }: { x: number; y: number }, radius: number): void {
  c.beginPath();
  c.arc(x, y, radius, 0, 2 * Math.PI);
}

const pointsOf = (arc: (share: number) => Point, from: number, to: number, steps: number) =>
  Array.from({ length: steps + 1 }, (_, step) => arc(from + ((to - from) * step) / steps));

function addGrid(lines: Lines, camera: Camera, line: readonly Point[]): void {
  let from: Sight | undefined;
  for (const point of line) {
    const to = camera.isInFront(point) ? camera.see(point) : undefined;
    if (from && to) lines.add(LOOK.grid * smoothstep(0, 0.4, to.facing), from, to);
    from = to;
  }
}

/** As far as the globe does not hide it. */
function addArc(lines: Lines, disc: { x: number; y: number; radius: number }, arc: readonly Sight[], opacity: (part: number) => number): void {
  const isHidden = ({ x, y, z }: Sight) => z < 0 && Math.hypot(x - disc.x, y - disc.y) < disc.radius;
  for (const [place, to] of arc.entries()) {
    const from = arc[place - 1];
    if (!from || isHidden(from) || isHidden(to)) continue;
    lines.add(opacity(place / (arc.length - 1)) * smoothstep(-0.1, 0.3, to.z), from, to);
  }
}

/** Pieces of lines, drawn together when they are equally bright: a canvas is slow for each stroke, not for its length. */
class Lines {
  readonly #byOpacity = new Map<number, Sight[]>();

  add(opacity: number, from: Sight, to: Sight): void {
    const step = Math.round(opacity * 100);
    if (step === 0) return;
    const pieces = this.#byOpacity.get(step);
    if (pieces) pieces.push(from, to);
    else this.#byOpacity.set(step, [from, to]);
  }

  draw(c: CanvasRenderingContext2D): void {
    for (const [step, ends] of this.#byOpacity) {
      c.globalAlpha = step / 100;
      c.beginPath();
      for (let place = 0; place < ends.length; place += 2) {
        c.moveTo(ends[place]!.x, ends[place]!.y);
        c.lineTo(ends[place + 1]!.x, ends[place + 1]!.y);
      }
      c.stroke();
    }
  }
}
