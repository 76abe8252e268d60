/** Runs in a page: draws a landscape, always the same one for the same number. `time` moves boat and water. */
export function drawScene(canvas: HTMLCanvasElement, number: number, time = 0): void {
  const pen = canvas.getContext('2d')!;
  const { width, height } = canvas;
  // The only source of chance here. As it starts from the number alone, the same number repeats
  // the same picture.
  let state = number * 2654435761 + 1;
  // Gives a value from the first bound up to, but not including, the second. Each call moves the
  // state on, so a call added or removed anywhere changes all that is drawn after it.
  const random = (from = 0, to = 1) => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 3266489917) >>> 0;
    return from + (state / 2 ** 32) * (to - from);
  };
  const skies = [
    ['#f7c59f', '#eec6c1', '#8fb7c4', '#3f6b7a'],
    ['#cfe8f3', '#9ccbe0', '#5f9fbe', '#2f6b57'],
    ['#ffb26b', '#e8705a', '#7c4a6e', '#2c2a4a'],
    ['#31487a', '#1f2f57', '#101a38', '#0a1124'],
    ['#e6ebe9', '#c9d5d3', '#9fb1b0', '#6f8685'],
    ['#ffe8b8', '#b9dccb', '#6fb0a6', '#1f5f5b'],
  ];
  // Number 9 takes palette 9 % 6 = 3, the one with stars, and ground 1, the forest. A negative or
  // broken number finds no palette and throws here.
  const [low = '', middle = '', high = '', near = ''] = skies[number % 6]!;
  const horizon = height * random(0.52, 0.62);

  const sky = pen.createLinearGradient(0, 0, 0, horizon);
  sky.addColorStop(0, high);
  sky.addColorStop(0.6, middle);
  sky.addColorStop(1, low);
  pen.fillStyle = sky;
  pen.fillRect(0, 0, width, height);

  // Drawn before the hills, which cover the stars near the horizon.
  if (number % 6 === 3) {
    pen.fillStyle = '#fff';
    for (let star = 0; star < 160; star++) {
      pen.globalAlpha = random(0.2, 0.9);
      pen.fillRect(random(0, width), random(0, horizon * 0.8), 2, 2);
    }
    // The opacity belongs to the pen and would otherwise fade everything after the stars.
    pen.globalAlpha = 1;
  }
  const [sunX, sunY, sunSize] = [width * random(0.2, 0.8), horizon * random(0.3, 0.8), height * 0.045];
  const glow = pen.createRadialGradient(sunX, sunY, sunSize, sunX, sunY, sunSize * 7);
  glow.addColorStop(0, 'rgba(255, 244, 214, .65)');
  glow.addColorStop(1, 'rgba(255, 244, 214, 0)');
  pen.fillStyle = glow;
  pen.fillRect(0, 0, width, horizon);
  pen.fillStyle = '#fff4d6';
  pen.beginPath();
  // 7 is more than a full turn of about 6.28, so the circle closes.
  pen.arc(sunX, sunY, sunSize, 0, 7);
  pen.fill();

  /** A line of hills, higher ones further back. */
  const ridge = (base: number, rise: number, colour: string, alpha: number) => {
    // Four waves, the quicker ones flatter: the ninefold one reaches about 0.14 of the rise.
    // Together they stay within about twice the rise around the base.
    const waves = [1, 2, 4, 9].map(step => [step, random(0, 7), rise / step ** 0.9] as const);
    pen.globalAlpha = alpha;
    pen.fillStyle = colour;
    pen.beginPath();
    pen.moveTo(0, height);
    for (let x = 0; x <= width; x += 4) {
      const y = waves.reduce(
        (sum, [step, shift, size]) => sum + Math.sin((x / width) * 5 * step + shift) * size,
        base,
      );
      pen.lineTo(x, y);
    }
    pen.lineTo(width, height);
    pen.fill();
    pen.globalAlpha = 1;
  };
  // The far ridge comes first, higher and paler, so that the nearer one overlaps it.
  ridge(horizon - height * 0.1, height * 0.05, near, 0.3);
  ridge(horizon - height * 0.04, height * 0.035, near, 0.5);

  // Changes after every six numbers, when all skies have had their turn; 24 numbers make all
  // pairs.
  const ground = Math.floor(number / 6) % 4;
  if (ground === 0) drawSea();
  if (ground === 1) drawForest();
  if (ground === 2) drawTown();
  if (ground === 3) drawFields();

  function drawSea() {
    const sea = pen.createLinearGradient(0, horizon, 0, height);
    sea.addColorStop(0, middle);
    sea.addColorStop(1, near);
    pen.fillStyle = sea;
    pen.fillRect(0, horizon, width, height);
    for (let line = 0; line < 90; line++) {
      // Squaring crowds the lines towards the horizon: 0.5 becomes 0.25.
      const depth = random() ** 2;
      const y = horizon + depth * (height - horizon);
      const length = width * (0.02 + depth * 0.12);
      // Every third line glitters below the sun, spreading wider towards the viewer. Time plays no
      // part in the random calls, so lines keep their places between frames and only sway.
      const spread = line % 3 ? random(0, width) : sunX + random(-1, 1) * width * (0.03 + depth * 0.1);
      pen.fillStyle = line % 3 ? 'rgba(255, 255, 255, .12)' : 'rgba(255, 244, 214, .5)';
      pen.fillRect(spread - length / 2 + Math.sin(time * 3 + line) * 6, y, length, 1 + depth * 4);
    }
    const size = height * random(0.1, 0.16);
    // The remainder brings a boat that leaves on the right back in on the left.
    const x = width * ((random(0.15, 0.7) + time * 0.04) % 1);
    const y = horizon + height * 0.16 + Math.sin(time * 2) * size * 0.03;
    // Points are in boat sizes around x and y, with y growing downwards. On an empty path the
    // first lineTo only sets the start.
    const shape = (colour: string, points: [number, number][]) => {
      pen.fillStyle = colour;
      pen.beginPath();
      for (const [dx, dy] of points) pen.lineTo(x + dx * size, y + dy * size);
      pen.fill();
    };
    shape('#fbf7ec', [
      [-0.05, -1.1],
      [-0.05, -0.1],
      [-0.65, -0.1],
    ]);
    shape('#f2ae45', [
      [0.05, -0.9],
      [0.05, -0.1],
      [0.5, -0.1],
    ]);
    shape('#143836', [
      [-0.8, 0],
      [0.75, 0],
      [0.5, 0.25],
      [-0.55, 0.25],
    ]);
    shape('rgba(10, 30, 30, .25)', [
      [-0.6, 0.3],
      [0.55, 0.3],
      [0.3, 0.42],
      [-0.35, 0.42],
    ]);
  }

  function drawForest() {
    for (const row of [0, 1, 2]) {
      const base = horizon + (height - horizon) * (0.1 + row * 0.3);
      ridge(base, height * 0.012, near, 0.55 + row * 0.2);
      pen.fillStyle = near;
      // Set again, because ridge leaves the opacity at 1.
      pen.globalAlpha = 0.55 + row * 0.2;
      // 46, 34 and 22 trees: fewer in front, where they are taller.
      for (let tree = 0; tree < 46 - row * 12; tree++) {
        const [x, tall] = [random(-20, width), height * random(0.05, 0.1) * (1 + row * 0.8)];
        pen.beginPath();
        // Three overlapping triangles, wider towards the bottom. They share one path and one fill,
        // so the overlaps don't turn darker.
        for (const part of [0, 1, 2]) {
          const [top, wide] = [base - tall + (part * tall) / 4, tall * (0.12 + part * 0.07)];
          pen.moveTo(x, top);
          pen.lineTo(x + wide, top + tall * 0.45);
          pen.lineTo(x - wide, top + tall * 0.45);
        }
        pen.fill();
      }
    }
    pen.globalAlpha = 1;
  }

  function drawTown() {
    pen.fillStyle = near;
    pen.fillRect(0, horizon, width, height);
    // The step is the width of the house just drawn, added at the end of the body.
    for (let x = -10; x < width; ) {
      const [wide, tall] = [width * random(0.035, 0.08), height * random(0.1, 0.34)];
      pen.fillStyle = near;
      // One pixel wider than its place, so no gap shows between neighbours.
      pen.fillRect(x, horizon + height * 0.08 - tall, wide + 1, height);
      // Windows stand 26 pixels apart in height and 22 across, with one fewer than would fit: a
      // house 130 high gets 4 rows.
      for (let row = 0; row < tall / 26 - 1; row++) {
        for (let column = 0; column < wide / 22 - 1; column++) {
          pen.fillStyle = random() < 0.45 ? 'rgba(255, 214, 130, .85)' : 'rgba(255, 255, 255, .08)';
          pen.fillRect(x + 10 + column * 22, horizon + height * 0.08 - tall + 14 + row * 26, 10, 14);
        }
      }
      x += wide;
    }
    pen.fillStyle = 'rgba(255, 255, 255, .08)';
    for (let line = 0; line < 40; line++)
      pen.fillRect(random(0, width), random(horizon + height * 0.14, height), random(40, 200), 2);
  }

  function drawFields() {
    // Painted from back to front, each band lower and over the one before.
    const greens = [near, middle, high, near];
    greens.forEach((colour, row) => {
      ridge(horizon + (height - horizon) * (0.04 + row * 0.24), height * 0.02, colour, 0.85);
    });
    for (let flower = 0; flower < 260; flower++) {
      const depth = random(0.25, 1);
      pen.fillStyle = ['#f2ae45', '#fbf7ec', '#b75f84'][flower % 3]!;
      pen.beginPath();
      // Flowers further down are nearer and larger, with a radius from 2.25 to 6 pixels.
      pen.arc(random(0, width), horizon + depth * (height - horizon), 1 + depth * 5, 0, 7);
      pen.fill();
    }
  }
}
