"""The pictures of notes and file attachments."""

from paths import arc, circle, fit, grown, mapped, polygon, rectangle, reverse, rounded, stroke, text_of

# ---- Notes: a white glyph with a grey outline, on a square of the annotation's colour ----

# Extents of the glyph's white face and of its grey outline; small and large.
EXTENTS = {
    'Comment': [((4.5, 3.88, 21.5, 20.5), (4, 3, 22, 21)),
                ((7.25, 5.72, 40.75, 38.83), (6.75, 4.83, 41.25, 39.33))],
    'Help': [((4.33, 4.17, 21.33, 21.17), (3.83, 3.67, 21.83, 21.67)),
             ((6.29, 7.22, 39.79, 40.72), (5.79, 6.72, 40.29, 41.22))],
    'Check': [((3.21, 5.64, 22.79, 20.29), (2.51, 5.01, 23.49, 20.99)),
              ((4.59, 9.38, 43.41, 38.61), (3.89, 8.68, 44.11, 39.32))],
    'Circle': [((4.78, 4.83, 21.78, 21.83), (4.28, 4.33, 22.28, 22.33)),
               ((7.23, 7.28, 40.73, 40.78), (6.73, 6.78, 41.23, 41.28))],
    'Insert': [((5, 5.28, 21.29, 19.76), (4.33, 4.78, 22.33, 20.78)),
               ((6.64, 9.36, 39.43, 38.5), (5.79, 8.86, 40.29, 39.52))],
    'Cross': [((5.21, 4.72, 20.79, 20.29), (4.51, 4.51, 21.49, 21.49)),
              ((8.43, 8.43, 39.57, 39.57), (7.72, 7.72, 40.28, 40.28))],
}
# Grey marks on the face: the two lines of a comment, the question mark's hook and dot.
LINES = [[(7, 15, 19, 16), (7, 11, 19, 12)], [(12.5, 27.833, 35.5, 29.75), (12.5, 20.166, 35.5, 22.083)]]
HOOK_AND_DOT = [[(9, 9.82, 16, 19), (11.5, 7, 13.5, 9)], [(15.68, 18.52, 29.09, 36.11), (20.48, 13.11, 24.31, 16.94)]]
# By how much large icons are off the middle of their square.
SHIFTS = {'Circle': (-0.0234, 0.0327), 'Help': (-0.9648, -0.0342), 'Insert': (-0.9648, -0.0342)}


def check():
    return polygon((8.4, 0.6), (25, 17.2), (21.6, 20.6), (8.4, 7.4), (3.4, 12.4), (0, 9))


def cross():
    return polygon((3, 0), (10, 7), (17, 0), (20, 3), (13, 10), (20, 17), (17, 20), (10, 13), (3, 20), (0, 17), (7, 10),
                   (0, 3))


def bubble():
    left, bottom, right, top, r = 0, 4.2, 17, 16.6, 1.6
    path = [(left + r, top)] + arc((left + r, top - r), r, 90, 90) + [(left, bottom + r)]
    path += arc((left + r, bottom + r), r, 180, 90) + [(left + 2.6, bottom), (left + 2.6, 0), (left + 7, bottom)]
    path += [(right - r, bottom)] + arc((right - r, bottom + r), r, -90, 90) + [(right, top - r)]
    return path + arc((right - r, top - r), r, 0, 90)


def question_mark():
    return stroke((0.9, 6.1), ('arc', (3.5, 6.1), -225), ('arc', (9.78, -0.18), 45), width=1.8)


def centred(name, size, *paths):
    x, y = SHIFTS.get(name, (0, 0)) if size else (0, 0)
    return [mapped(path, lambda px, py: (px - x, py - y)) for path in paths]


def note(name, size):
    """The white face and the grey marks, as paths in the icon's box."""
    inner, outer = EXTENTS[name][size]
    if name == 'Circle':
        edges = [circle((0, 0), 9), reverse(circle((0, 0), 8.5)), circle((0, 0), 5.2), reverse(circle((0, 0), 4.7))]
        return centred(name, size, fit([circle((0, 0), 8.5), reverse(circle((0, 0), 5.2))], inner), fit(edges, outer))
    shape = {'Comment': bubble, 'Help': lambda: circle((0, 0), 8.5), 'Check': check, 'Cross': cross,
             'Insert': lambda: polygon((0, 0), (18, 0), (9, 16))}[name]()
    face = fit([shape], inner)
    around = grown(face[0], 0.5) if name in ('Check', 'Cross') else shape
    marks = fit([around], outer) + [reverse(face[0])]
    if name == 'Comment':
        marks += [rectangle(*line) for line in LINES[size]]
    if name == 'Help':
        hook, dot = HOOK_AND_DOT[size]
        marks += fit([question_mark()], hook) + fit([circle((0, 0), 1)], dot)
    return centred(name, size, face, marks)


# ---- Attachments: what is drawn before the annotation's colour is set, and after ----

def push_pin():
    body = [(5.4, 21.6), (5.4, 20.4), ((6.8, 19.8), (7.3, 18.8), (7.3, 17.4)), (7.3, 14),
            ((7.3, 12), (6.2, 11), (4.8, 10.4)), (15.2, 10.4), ((13.8, 11), (12.7, 12), (12.7, 14)), (12.7, 17.4),
            ((12.7, 18.8), (13.2, 19.8), (14.6, 20.4)), (14.6, 21.6)]
    return '', text_of([body, rectangle(3, 8.2, 17, 10.4), [(10, 8.2), (10, 2.4)]]) + 'B*\n'


def bar_chart():
    def bars(bottom, *columns):
        return ''.join(text_of([rectangle(left, bottom, right, top)]) + 'B\n' for left, right, top in columns)
    frame = text_of([rectangle(0.27, 0.24, 19.65, 19.62)])
    shadows = bars(1.35, (6.34, 9.43, 10.24), (1.89, 4.98, 14.53), (10.79, 13.88, 17.60), (15.24, 18.34, 13.16))
    coloured = bars(1.90, (5.79, 8.89, 10.78), (1.34, 4.44, 15.07), (10.25, 13.34, 18.14), (14.70, 17.79, 13.70))
    return f'1 1 1 rg\n0 G\n0.39 w\n4 M\n1 j\n{frame}B\n0 g\n{shadows}', coloured


def luggage_tag():
    r = 1.2
    body = [(7.6, 0.35), (19.58 - r, 0.35)] + arc((19.58 - r, 0.35 + r), r, -90, 90) + [(19.58, 15.63 - r)]
    body += arc((19.58 - r, 15.63 - r), r, 0, 90) + [(7.6, 15.63), (3.4, 10.9), (3.4, 5.1)]
    tag = [body, reverse(circle((5.5, 8), 0.95))]
    lines = ''.join(text_of([rounded(7.3, bottom, right, top, (top - bottom) / 2)]) + 'f\n'
                    for right, bottom, top in [(16.5, 11.19, 11.86), (16.5, 7.63, 8.30), (14.16, 4.06, 4.74)])
    string = text_of([[(5.5, 8), ((4.4, 9.8), (2.6, 10.2), (1.5, 9.3)), ((0.7, 8.6), (0.6, 7.6), (0.83, 7.06))],
                      [(5.5, 8), ((4.6, 8.9), (3.2, 8.9), (2.4, 8.2)), ((1.8, 7.7), (1.5, 7.2), (1.3, 6.85))]],
                     close=False)
    eyelet = text_of([circle((0.83, 6.43), 0.63)])
    return '', (f'{text_of(tag)}f\n0 G\n0.59 w\n4 M\n1 j\n{text_of(tag)}S\n0 g\n{lines}{string}S\n{eyelet}S\n')


def paper_clip():
    dark, tile_edge, card_edge, card = ('0.212 0.259 0.353 rg\n', '0.831 0.859 0.914 rg\n', '0.545 0.592 0.686 rg\n',
                                        '0.451 0.471 0.514 rg\n')
    def filled(*path):
        return text_of(path) + 'f\n'
    def ring(left, bottom, right, top, radius, width):
        return filled(rounded(left, bottom, right, top, radius),
                      reverse(rounded(left + width, bottom + width, right - width, top - width, radius - width)))
    shadow = ''.join(f'q\n/{state} gs\n{filled(rounded(*box, radius))}Q\n' for state, radius, box in [
        ('GS0', 6, (0, 0, 40, 40)), ('GS1', 5, (2, 1, 38, 39)), ('GS2', 5, (3, 2, 37, 39)), ('GS2', 4, (4, 3, 36, 39)),
        ('GS2', 4, (6, 4, 34, 39)), ('GS2', 3, (8, 4, 32, 39))])
    # Up inside, over the top, down on the left, round the bottom, up on the right.
    clip = stroke((16.5, 21), ('line', (16.5, 29.5)), ('arc', (13.25, 29.5), 180), ('line', (10, 17.5)),
                  ('arc', (15, 17.5), 180), ('line', (20, 28.5)), width=2)
    return (f'0 0 40 40 re W n\n{dark}{shadow}/GS3 gs\n1 1 1 rg\n{filled(rounded(3.5, 5.5, 36.5, 38.5, 3.5))}'
            f'{tile_edge}{ring(3, 5, 37, 39, 4, 0.75)}{dark}{filled(*fit([clip], (9, 12, 21, 34)))}{card_edge}{ring(15, 10, 32, 24, 2, 1)}'
            f'q\n/GS4 gs\n{card}{filled(rounded(16, 11, 31, 23, 1))}Q\n'
            f'{card_edge}{filled(rectangle(20, 18, 27, 19))}{filled(rectangle(20, 15, 25, 16))}'
            f'{dark}{filled(stroke((16.5, 24), ("line", (16.5, 15)), width=2))}', '')


ATTACHMENTS = {'PushPin': push_pin, 'Paperclip': paper_clip, 'Graph': bar_chart, 'Tag': luggage_tag}
