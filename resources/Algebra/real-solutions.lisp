; Equations with roots, exponentials, logarithms, absolute values and angles.
(in-package :maxima)

; Roots, exponentials, logarithms, absolute values and angles: real solutions, with all their periods. A search that took too
; long says nothing of how many there are.
(defun solve-other (equation x)
  (need "to_poly_solve")
  (let* ((given equation) (equation (or (attempted '$demoivre given) given)) ; e^(I x) comes back with each turn, as angles do
         (measured (in-powers-of-e equation))
         (letters (remove x (variables-in equation)))
         (barred (simplest (in-sines equation '(%cot %sec %csc)) :ways '($with_real_roots))) ; sqrt(x^2) is |x|
         (*longest-search* (if letters *longest-search* (floor *longest-search* 5))) ; numbers are found anyway
         (found (car (or (in-time (list (or (and letters (not (alike1 given equation)) (from-logarithms given x)) (from-formulas barred x))))
                         '(unsolved))))
         (solutions (and (listp found) (can-become-short found) (verified-decimals (list measured) (list x) (mapcar 'list (real-ones found letters))))))
    (cond ((and solutions letters)
           (unless (are-all solutions equation x letters) (note "found"))
           (or (remove-if-not 'is-ever-real solutions :key 'car) solutions))
          (letters (refuse "unsolved"))
          (t (let ((numbers (remove-if-not (lambda (at) (with-value (x at) (and (stays-real measured) (not (divides-by-nothing measured)))))
                                            (let ((f (difference-of measured))) (union (whole-zeros f x) (real-zeros f x (places-for measured x)) :test 'is-near)))))
               (cond ((and solutions (are-among numbers solutions))
                      (when (and (not *has-decimals*) (some 'holds-double (mapcar 'car solutions))) (note "decimals") (setq *has-decimals* t))
                      (sorted-solutions solutions))
                     (numbers (when (and (has-angle equation x) (member nil (given-ends x *assumptions*))) (need-all-solutions)) (note "found") (setq *has-decimals* t) (mapcar 'list numbers))
                     ((or (eq found 'unsolved) (some 'has-no-number found) (some 'has-no-number (cdr given))) (refuse "unsolved"))
                     (t (refuse "nosolution-real"))))))))
; Powers of negative numbers are real where exponents are whole, and nowhere beside these: (-2)^x = 4, and x^x = 1/4.
(defun whole-zeros (f x)
  (when (parts-where (lambda (e) (and (is-call e 'mexpt) (involves (caddr e) x) (not (eql (lasting-sign (cadr e)) 1)))) f)
    (loop for i from -100d0 to 100 when (is-zero-at f x i) collect i)))
; As the solution of ln(x) = 1000, and 10^x < 10^-400.
(defun has-no-number (e)
  (if (has-letters e) (and (consp e) (some 'has-no-number (cdr e))) (not (or (eql e 0) (let ((value (number-at e))) (and value (/= value 0)))))))

; Of 1.07^x maxima makes 107^x/100^x, both of which are beyond all numbers where that is none. This is one power of e.
(defun in-powers-of-e (e)
  (if (not (has-number-raised e)) e
      (by-rule (lambda (e) (when (is-number-raised e) (raised '$%e (times (call-of '%log (cadr e)) (in-powers-of-e (caddr e))))))
               (with-powers-inside e))))

; As far as one can see where the letters are some numbers. ln(x^2) = a has a negative solution, too.
(defun are-all (solutions equation x letters)
  (let ((places (loop for i from -12 to 12 for at = (+ i 0.123d0) collect (* 0.14d0 at (abs at)))) (tests (tests-for solutions)) (difference (difference-of equation)))
    (at-usual-sizes letters (lambda () (unless (pass-some tests (sign-changes difference x places)) (return-from are-all nil)))))
  t)

; In e^(-0.209 t) maxima sees the power 209 of e^(-t/1000), and would never end. In another unit of time it is e^-t.
(defun from-formulas (equation x)
  (let* ((unit (unit-of (rates-in equation x))) (scaled (maxima-substitute (divided x (number-of unit)) x equation)))
    ; A way that divides by zero finds nothing, as that for e^t = x does of ln(x)/arctan(x) = a.
    (flet ((solutions-of (e)
             (some (lambda (way) (attempt (funcall way e x)))
                   `(from-signs from-cases from-common-power from-power ,(lambda (e x) (from-logarithms (in-exponentials e) x)) from-factors from-solve
                     from-exponentials from-angle ,@(and (cdr (variables-in e)) '(from-line-and-power)) from-poly-solve))))
      (cond ((and (null (cdr (variables-in equation))) (has-low-powers scaled x) (from-polynomial scaled x (number-of unit))))
            ((has-low-powers equation x) (solutions-of equation))
            ((has-low-powers scaled x)
             (let ((found (solutions-of scaled)))
               (if (listp found) (mapcar (lambda (value) (divided value (number-of unit))) found) found)))
            ((has-angle equation x) (solutions-of equation)) ; sin(50 x) = cos(3 x)
            (t (or (from-power equation x) (from-logarithms equation x) 'unsolved))))))
(defun where-equal (left right x) (let ((found (from-formulas (list '(mequal simp) left right) x))) (and (listp found) found)))
; With e^t for a letter, e^(-4 t) - e^-t = -0.3 is a polynomial, whose formulas are as long as those of others.
(defun from-polynomial (equation x unit)
  (let* ((power (letter-for '(power))) (polynomial (maxima-substitute (call-of '%log power) x equation)))
    (when (is-polynomial-fraction (difference-of polynomial) power)
      (loop for (factor) in (factors-with polynomial power) unless (eq factor power) ; which is never 0
            append (roots-of factor power (divided (call-of '%log power) unit))))))
(defun has-low-powers (e x)
  (every (lambda (rate) (< (max (abs (numerator rate)) (denominator rate)) 40)) (rates-in e x)))
(defun unit-of (rates)
  (if rates (/ (apply 'gcd (mapcar 'numerator rates)) (apply 'lcm (mapcar 'denominator rates))) 1))
; The numbers before the letter in exponents, and exponents such as 1.37.
(defun rates-in (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((and (is-call e 'mexpt) (is-call (caddr e) 'rat)) (cons (fraction-from (caddr e)) (rates-in (cadr e) x)))
        ((or (is-call e '%sin '%cos '%tan '%sinh '%cosh '%tanh '%bessel_j '%bessel_y) (and (is-call e 'mexpt) (involves (caddr e) x)))
         (let ((exponent ($expand ($ratsimp (car (last e))))))
           (loop for term in (terms-in exponent) unless (freeof x term)
                 collect (fraction-from (number-before term)))))
        (t (loop for part in (cdr e) append (rates-in part x)))))
; How fast the letter goes through the functions in it: as x/60 does in tan(sqrt(x/60 + 1)/2), and as 5 x in sin(5 sin(x)).
(defun fastest-rate (e x)
  (flet ((fastest (parts) (reduce 'max (mapcar (lambda (part) (fastest-rate part x)) parts)))
         (rate-of (term &aux (factor (abs (fraction-from (number-before term)))) (inner (fastest-rate term x))) (if (zerop inner) factor (* inner (max 1 factor)))))
    (cond ((or (atom e) (freeof x e)) 0)
          ((or (is-call e 'mplus 'mtimes 'mequal 'mlist 'piecewise '$max '$min) (and (is-call e 'mexpt) (integerp (caddr e)))) (fastest (cdr e)))
          (t (loop for part in (cdr e) unless (freeof x part)
                   maximize (loop for term in (terms-in ($expand ($ratsimp part))) unless (freeof x term) maximize (rate-of term)))))))

; Each term has a power of the unknown: s k^a = c k. Below the least of them another equation is left, and perhaps 0 is a
; solution, too.
(defun from-common-power (equation x)
  (let* ((difference ($expand (difference-of equation))) (powers (and (is-call difference 'mplus) (mapcar (lambda (term) (power-alone term x)) (cdr difference)))))
    (when (and powers (notany 'null powers))
      (let* ((numbers (remove-if-not 'is-rational powers)) (least (if numbers (number-of (reduce 'min (mapcar 'fraction-from numbers))) (car powers)))
             (rest (from-formulas (list '(mequal simp) ($expand (divided difference (raised x least))) 0) x)))
        (and (consp rest) (cons 0 rest))))))
(defun power-alone (term x)
  (let ((factors (remove-if (lambda (factor) (freeof x factor)) (factors-in term))))
    (when (and factors (null (cdr factors)))
      (let ((factor (car factors)))
        (cond ((eq factor x) 1)
              ((and (is-call factor 'mexpt) (eq (cadr factor) x) (freeof x (caddr factor))) (caddr factor)))))))

; A product is zero where one of its factors is: e^(-b x) (w cos(w x) - b sin(w x)).
(defun from-factors (equation x)
  (let* ((size (size-of (difference-of equation))) (factors (factors-of-zero equation (list x)))
         (found (and (every (lambda (factor) (< (size-of factor) size)) factors)
                     (mapcar (lambda (factor) (from-formulas (list '(mequal simp) factor 0) x)) factors))))
    (and (every 'consp found) (apply 'append found))))

; A line meets a power, as in i + s e^(v/n) = (u - v)/r for a diode: a x + b + c e^(r x) = 0 has a solution with Lambert's function.
; In 2 x ln(x) = c the logarithm stands for x.
(defun from-line-and-power (equation x &aux (difference (difference-of equation)))
  (flet ((slope-of-line (e) (let ((slope (plain (attempted '$ratsimp ($diff e x))))) (and slope (freeof x slope) (not (eql slope 0)) slope)))
         (meeting (a b c r) (difference (divided b (times -1 a)) (divided (call-of '%lambert_w (times (divided (times r c) a) (raised '$%e (divided (times -1 r b) a)))) r))))
    (let* ((power (find-if (lambda (e) (involves e x)) (powers-of-e difference))) (r (and power (slope-of-line (caddr power))))
           (logarithm (part-with difference x '%log)) (k (and logarithm (slope-of-line (cadr logarithm)))))
      (cond (r (let* ((letter (letter-for (list power))) (size (raised '$%e (maxima-substitute 0 x (caddr power)))) (whole ($expand (put-letter power letter difference)))
                      (c ($ratcoef whole letter)) (line (maxima-substitute 0 letter whole)))
                 (cond ((not (is-zero (difference whole (plus line (times c letter))))) nil)
                       ((and (freeof x c) (slope-of-line line)) (list (meeting (slope-of-line line) (maxima-substitute 0 x line) (times c size) r)))
                       ((and (freeof x line) (slope-of-line c)) (list (meeting (slope-of-line c) (maxima-substitute 0 x c) (divided line size) (times -1 r)))))))
            ((and k (null power) (eql (maxima-substitute 0 x (cadr logarithm)) 0))
             (let ((letter (letter-for (list logarithm))))
               (mapcar (lambda (value) (divided (raised '$%e value) k))
                       (from-line-and-power (list '(mequal simp) (maxima-substitute (divided (raised '$%e letter) k) x (put-letter logarithm letter difference)) 0) letter))))))))

; What has a sign is positive or negative: sign(x) |x|^(1/3) = -2, as a real root is written, is solved for both.
(defun from-signs (equation x)
  (let ((sign (part-with equation x '%signum)))
    (when sign
      (loop for value in '(1 -1)
            for rest = (put-letter sign value (put-letter (list '(mabs simp) (cadr sign)) (times value (cadr sign)) (difference-of equation)))
            when (involves rest x) append (where-equal (resimplify rest) 0 x)))))

; Half of all lies below the m that one of the pieces of F(m) = 1/2 has. Where one of them solves the equation as a whole, no list
; of solutions does.
(defun from-cases (equation x)
  (let* ((cases (and (has-noun equation 'piecewise '$max '$min) (in-cases (difference-of equation) x)))
         (values (and cases (cons (caddr cases) (mapcar 'cadr (cdadr cases))))))
    (unless (some 'is-zero values)
      (loop for value in values unless (freeof x value) append (where-equal value 0 x)))))

; The unknown stands in one power alone, which has one real value for it at most: the exponent has letters, as in
; (1 - a) (k/n)^a = w, or is no whole number, as in h = k q^1.852. So has a logarithm: ln(x^2) = 4.
(defun from-power (equation x)
  (let ((powers (remove-duplicates (powers-to-undo equation x) :test 'alike1)))
    (when (and powers (null (cdr powers)))
      (destructuring-bind (base &optional exponent) (cdar powers)
        (let* ((size (letter-for (car powers))) (rest (put-letter (car powers) size (difference-of equation)))
               (found (and (freeof x rest) (from-formulas (list '(mequal simp) base size) x))))
          (when (consp found)
            (loop for value in (solutions-with-turns rest size) for power = (undone-power value exponent)
                  when power append (remove nil (mapcar (lambda (f) (attempt (maxima-substitute power size f))) found))))))))) ; 1/x is never 0
(defun undone-power (value exponent)
  (cond ((null exponent) (plain (attempted '$radcan (raised '$%e value))))
        ((not (is-rational exponent)) (attempt (raised value (divided 1 exponent)))) ; x^-a is never 0
        ((> (fraction-from exponent) 0)
         (let* ((power (raised value (divided 1 exponent))) (other (plain (attempted '$radcan power)))) (if (and other (are-same power other)) other power)))
        ((not (eql value 0)) (undone-power (divided 1 value) (difference exponent))))) ; 1/sqrt(x) is never 0
(defun powers-to-undo (e x)
  (flet ((has-one-value (e) (or (is-call e '%log) (and (is-call e 'mexpt) (freeof x (caddr e)) (or (variables-in (caddr e)) (is-radical e))))))
    (parts-where (lambda (e) (and (involves e x) (has-one-value e))) e)))

(defvar *needs-all* nil "Whether a solution more would change the answer.")
(defun need-all-solutions () (when *needs-all* (refuse "unsure")))

(defun from-solve (equation x)
  (unless (has-angle equation x)
    (let ((found (let (($solveradcan t)) (explicit-solutions (in-exponentials equation) x))))
      ; |x^3 - 12 x| = 8 leaves polynomials whose real roots are written by cosines.
      (if (and (some 'has-complex-radical found) (null (cdr (variables-in equation))) (is-polynomial-fraction (difference-of equation) x))
          (let ((*notes* nil) (*has-decimals* *has-decimals*)) (mapcar 'car (solve-fraction equation x)))
          found))))
(defun in-exponentials (equation)
  (or (and (has-noun equation '%sinh '%cosh '%tanh '%sech '%csch '%coth) (attempted '$exponentialize equation)) equation))
(defun has-angle (e x) (calls-with e x '%sin '%cos '%tan '%cot '%sec '%csc '%bessel_j '%bessel_y))
(defun calls-with (e x &rest heads) (parts-where (lambda (e) (and (member (caar e) heads) (involves e x))) e))

; Powers whose exponents hold the unknown, and nothing else beside them that does: k (1 + p)^t = 2 k. Two terms that
; make 0 are such sides, too, also above a line.
(defun from-logarithms (equation x)
  (let* ((exponents 0) (others 1) (top ($expand (plain ($num ($ratsimp (difference-of equation))))))
         (terms (terms-by-powers top (list x))) (sides (if (and (cdr terms) (null (cddr terms))) (list (car terms) (times -1 (cadr terms))) (cdr equation))))
    (loop for side in sides for sign in '(1 -1)
          do (dolist (factor (factors-in side))
               (cond ((eql factor 0) (return-from from-logarithms nil))
                     ((freeof x factor) (setq others (times others (raised factor sign))))
                     ((and (is-call factor 'mexpt) (freeof x (cadr factor)))
                      (setq exponents (plus exponents (times sign (caddr factor) (logarithm (cadr factor))))))
                     (t (return-from from-logarithms nil)))))
    (solutions-with-turns (plus exponents (logarithm (plain ($ratsimp others))) (times 2 '$%pi '$%i (other-turn equation))) x)))

; One for all that the same part with the unknown stands in: 2 a e^x - b e^(x + c) is (2 a - b e^c) e^x.
(defun terms-by-powers (sum unknowns)
  (let ((groups nil))
    (dolist (term (terms-in sum) (loop for (part . factor) in (reverse groups) collect (times part factor)))
      (let* ((part (apply 'times (mapcar (lambda (factor) (power-with unknowns factor)) (factors-in term))))
             (group (assoc part groups :test 'alike1)) (factor (divided term part)))
        (if group (setf (cdr group) (plus (cdr group) factor)) (push (cons part factor) groups))))))
(defun power-with (unknowns factor)
  (cond ((has-none-of unknowns factor) 1)
        ((and (is-call factor 'mexpt) (has-none-of unknowns (cadr factor)) (is-call (caddr factor) 'mplus))
         (raised (cadr factor) (sum-of-all (remove-if (lambda (term) (has-none-of unknowns term)) (cdaddr factor)))))
        (t factor)))

; The unknown stands in logarithms alone: ln(p) - ln(k - p) = r t.
(defun from-exponentials (equation x)
  (let ((raised (with-exponentials equation x))) (and raised (solutions-with-turns (difference-of raised) x))))

; The unknown stands in one sine, cosine, tangent or absolute value alone: a sin(w t + b) = y.
(defun from-angle (equation x)
  (let ((calls (remove-duplicates (angles-in equation x) :test 'alike1)))
    (cond ((null calls) nil)
          ((null (cdr calls)) (from-single-angle equation x (car calls)))
          ((from-squares equation x calls))
          ((from-same-angle equation x (cadar calls)))
          ((and (every (lambda (call) (and (is-call call '%sin '%cos '%tan) (alike1 (cadr call) (cadar calls)))) calls)
                (cdr (variables-in equation))) ; for numbers maxima finds parts of pi
           (from-tangent equation x (cadar calls)))
          ((cdr (variables-in equation)) ; cos(2 x) = a cos(x)
           (let ((expanded (attempted '$trigexpand equation))) (and expanded (not (alike1 expanded equation)) (from-formulas expanded x)))))))
(defun from-single-angle (equation x call)
  (let* ((size (letter-for call)) (rest (put-letter call size (difference-of equation))))
    (when (freeof x rest)
      (loop for value in (where-equal rest 0 size)
            append (loop for angle in (angles-of (caar call) value) append (where-equal (cadr call) angle x))))))
; tan(x + pi/3) = cos(x + pi/3) is solved for x + pi/3 first.
(defun from-same-angle (equation x angle)
  (let* ((whole (letter-for '(angle))) (rest (put-letter angle whole (difference-of equation))))
    (when (and (consp angle) (freeof x rest))
      (loop for value in (solutions-with-turns rest whole) append (where-equal angle value x)))))
; Beside sin(x) the square of cos(x) is 1 - sin(x)^2.
(defun from-squares (equation x calls)
  (destructuring-bind (one other &rest more) calls
    (when (and (null more) (is-call one '%sin '%cos) (is-call other '%sin '%cos) (alike1 (cadr one) (cadr other)))
      (loop for (call kept) in (list (list one other) (list other one))
            for rest = (resimplify (put-letter call (raised (difference 1 (raised kept 2)) '((rat simp) 1 2)) ($expand (difference-of equation))))
            unless (base-of-radical rest x)
              return (let ((found (from-single-angle (list '(mequal simp) rest 0) x kept))) (and (every 'is-readable found) found))))))
; A sine beside a cosine is that times the tangent, which stands alone where all terms have an even number of cosines then,
; or all an odd one: m g sin(x) = k m g cos(x). Else the tangent of half the angle does. Neither has a value where its cosine
; is 0.
(defun from-tangent (equation x angle)
  (let* ((cosine (letter-for '(cosine))) (tangent (call-of '%tan angle)) (half (divided angle 2)) (other (call-of '%tan half)))
    (labels ((put (function value e) (put-letter (call-of function angle) value e))
             (written (sine cosine) (put '%sin sine (put '%cos cosine (put '%tan (divided sine cosine) (difference-of equation)))))
             (below (tangent) (plus 1 (raised tangent 2)))
             (solutions (left call) (from-single-angle (list '(mequal simp) left 0) x call))
             (all (left tangent cosine) (append (solutions left tangent) (solutions cosine cosine))))
      (let* ((whole (written (times tangent cosine) cosine)) (turned (maxima-substitute (times -1 cosine) cosine whole))
             (even (cond ((is-zero (difference whole turned)) whole) ((is-zero (plus whole turned)) ($expand (divided whole cosine)))))
             (found (if even (all (maxima-substitute (raised (below tangent) '((rat simp) -1 2)) cosine even) tangent (call-of '%cos angle))
                        (all (written (divided (times 2 other) (below other)) (divided (difference 2 (below other)) (below other)))
                             other (call-of '%cos half)))))
        (mapcar 'car (short-enough (mapcar 'list found)))))))
; The turns inside of an angle are counted by themselves: where cos(a sin(x)) is 0.
(defun other-turn (e) (find-if (lambda (turn) (freeof turn e)) '($%z1 $%z2 $%z3 $%z4)))
(defun angles-of (function value)
  (let ((turn (times 2 '$%pi (other-turn value))))
    (case function
      (%sin (let ((angle (call-of '%asin value))) (list (plus angle turn) (plus '$%pi (times -1 angle) turn))))
      (%cos (let ((angle (call-of '%acos value))) (cons (plus angle turn) (unless (is-zero (plus 1 value)) (list (plus (times -1 angle) turn)))))) ; pi and -pi are one
      (%tan (unless (is-zero (plus 1 (raised value 2))) (list (plus (call-of '%atan value) (divided turn 2))))) ; I has no angle
      (%cosh (let ((size (call-of '%acosh value))) (list size (times -1 size))))
      (mabs (list value (times -1 value))))))
(defun angles-in (e x) (calls-with e x '%sin '%cos '%tan '%cot '%sec '%csc '%cosh 'mabs))

; Maxima solves sin(x) = tan(x) by sines and cosines alone.
(defun in-sines (e &optional (functions '(%tan %cot %sec %csc)))
  (by-rule (lambda (e)
             (flet ((of (function) (call-of function (in-sines (cadr e) functions))))
               (case (find (caar e) functions)
                 (%tan (divided (of '%sin) (of '%cos)))
                 (%cot (divided (of '%cos) (of '%sin)))
                 (%sec (divided 1 (of '%cos)))
                 (%csc (divided 1 (of '%sin))))))
           e))
; Maxima's own way takes minutes for x sqrt(4 - x) = 2, which is a cubic equation without its root, and finds nothing for the
; sqrt((1 + 4 z^2 r^2)/((1 - r^2)^2 + 4 z^2 r^2)) = 1/10 of a spring below a machine.
(defun from-poly-solve (equation x)
  (let* ((letters (remove x (variables-in equation)))
         (polynomial (and (null letters) (base-of-radical equation x) (without-roots equation x))))
    (cond ((and polynomial (is-polynomial-fraction polynomial x) (not (is-zero polynomial)))
           (let ((*notes* nil) (*has-decimals* *has-decimals*)) (mapcar 'car (solve-fraction (list '(mequal simp) polynomial 0) x))))
          ((and letters (mapcar 'car (short-enough (mapcar 'list (from-roots equation x))))))
          (t (from-maxima-solve equation x)))))
(defun from-maxima-solve (equation x)
  (let* ((quotient (in-sines equation))
         (solved (attempted '$to_poly_solve (if (alike1 quotient equation) equation ($num ($ratsimp (difference-of quotient)))) x))
         (found (mapcar (lambda (solution) (values-of solution (list x))) (solutions-in solved))))
    (if (and (is-call solved '$%union '%union) (every 'solutions-in (cdr solved)) (notany 'null found))
        (mapcar 'car (short-enough found))
        (or (from-roots equation x) 'unsolved))))

; The unknown stands in roots: sqrt(x + a) = x. Each root is a letter until a polynomial is left without it, which
; has more solutions than the equation.
(defun from-roots (equation x)
  (let ((rest (without-roots equation x))) (and rest (explicit-solutions rest x))))
(defun without-roots (equation x)
  (let ((rest (difference-of equation)))
    (loop repeat 3 for base = (base-of-radical rest x) while (and base rest)
          do (let* ((root (letter-for '((root)))) (degree (degree-of-radicals rest base)))
               (setq rest (attempted '$resultant ($num ($ratsimp (with-letter-for-radicals rest base root degree)))
                                     ($num ($ratsimp (difference (raised root degree) base))) root))
               (when (involves rest root) (setq rest nil)))) ; sqrt(x) tan(sqrt(x)) is no polynomial of it
    (and rest (null (base-of-radical rest x)) rest)))
(defun is-radical (e) (and (is-call e 'mexpt) (is-call (caddr e) 'rat)))
(defun base-of-radical (e x) (cadr (car (parts-where (lambda (e) (and (is-radical e) (involves e x))) e))))
(defun degree-of-radicals (e base)
  (cond ((atom e) 1)
        ((and (is-radical e) (alike1 (cadr e) base)) (caddr (caddr e)))
        (t (reduce 'lcm (mapcar (lambda (part) (degree-of-radicals part base)) (cdr e))))))
(defun with-letter-for-radicals (e base root degree)
  (by-rule (lambda (e) (when (and (is-radical e) (alike1 (cadr e) base)) (raised root (* degree (fraction-from (caddr e)))))) e))

(defun period-constants (e &optional found)
  (cond ((atom e) (if (and (symbolp e) e (> (length (symbol-name e)) 2) (string= "$%Z" (subseq (symbol-name e) 0 3))) (adjoin e found) found))
        (t (dolist (part (cdr e) found) (setq found (period-constants part found))))))

; An imaginary period leads to no other real solution, nor does one within an exponent: e^(3 + 2 pi i c). That of
; e^(t sqrt(z^2 - 1)) = 1 is real where z < 1. Without a period that of e^(1/x) = 1 has no value.
(defun without-imaginary-periods (values)
  (dolist (constant (period-constants (make-list-of values)) values)
    (when (or (some (lambda (value) (has-imaginary-turns constant value)) values)
              (every (lambda (value) (does-nothing constant value)) values))
      (setq values (attempt (mapcar (lambda (value) (maxima-substitute 0 constant value)) values))))))
; The radius 2/cos(pi/4 + 2 pi c) is the same after each turn.
(defun without-idle-turns (values)
  (loop for value in values for rest = (without-idle-periods value) collect (if (eq rest value) value (simplest rest))))
(defun has-imaginary-turns (constant value)
  (let ((change (change-by constant value)))
    (and (involves change '$%i) (not (and (is-ever-real change) (is-ever-real (maxima-substitute 1 constant value)))))))
; Maxima derives by letters alone. Where 10/(pi c) and sqrt(pi c) begin, they change beyond all numbers.
(defun change-by (constant value)
  ($expand (maxima-substitute '((rat simp) 3 7) '$turn ($diff (maxima-substitute '$turn constant value) '$turn))))
; Of sin(x) = 0 each solution is as far from the next, of sin(x^2) = 0 none.
(defun is-steady (constant value)
  (freeof '$turn ($ratsimp ($diff (maxima-substitute '$turn constant value) '$turn))))
(defun real-ones (values letters)
  (let ((results nil))
    (dolist (value (mapcan (lambda (value) (without-imaginary-periods (list value))) values) (nreverse results))
      (let ((constants (period-constants value)))
        (when constants
          (unless (cdr constants) (setq value (maxima-substitute '$%z1 (car constants) value)))
          (when (and (null (cdr constants)) (is-steady '$%z1 value))
            (setq value (let ((step (simplest ($ratcoef ($expand value) '$%z1))) (rest (simplest ($ratcoef ($expand value) '$%z1 0))))
                          (period-sum rest step))))))
      (when (or letters (is-real-at-some-turn value))
        (pushnew (if (period-constants value) value (simplest value)) results :test 'alike1)))))
(defun is-real-at-some-turn (value &aux (constants (period-constants value)))
  (loop for i from 1 to (if constants 12 1) ; at 0 all roots of 0 are real
        thereis (loop for turn in (list i (- i)) thereis (at-values constants (mapcar (constantly (float turn 1d0)) constants) (lambda () (sure-real-at value))))))
; The sine of 2 pi c + 1 is that of 1.
(defun without-idle-periods (value)
  (dolist (constant (period-constants value) value)
    (when (does-nothing constant value) (setq value (maxima-substitute 0 constant value)))))
(defun does-nothing (constant value)
  (if-always tell
    (at-points (variables-in value) 8
      (lambda ()
        (let ((numbers (loop for i in '(0d0 1d0 2d0) collect (with-value (constant i) (number-at value)))))
          (unless (member nil numbers) (tell (every (lambda (number) (is-near (car numbers) number)) numbers))))))))
(defun period-sum (rest step)
  (when (let ((sign (real-at step))) (and sign (< sign 0))) (setq step (times -1 step)))
  (plus rest (times step '$%z1)))

; Which of the numbers is the one that a solution stands for: the first, the second, or one between them.
(defun turn-at (number value) (let ((finder (turn-finder value))) (and finder (funcall finder number))))
(defun turn-finder (value)
  (let ((constant (counted-turn value)))
    (flet ((at (turn) (with-value (constant turn) (real-at value))))
      (cond ((null constant) nil)
            ((is-steady constant value)
             (lambda (number) (let ((first (at 0d0)) (second (at 1d0))) (and first second (/= first second) (/ (- number first) (- second first))))))
            (t (let* ((turn (letter-for '(turn))) (place (letter-for '(place)))
                      (found (in-part-of-time (from-formulas (list '(mequal simp) (maxima-substitute turn constant value) place) turn)))
                      (inverse (and (consp found) (without-turns (car found) (remove constant (period-constants value))))))
                 (and inverse
                      (lambda (number) ; -sqrt(pi c) is never 3
                        (let* ((turn (with-value (place number) (real-at inverse))) (there (and turn (at turn))))
                          (and there (is-near there number 1d-6 1d-6) turn))))))))))
(defun without-turns (e others) (maxima-sublist-zero e (set-difference (period-constants e) others)))
; The one by which a solution goes on evenly, if there is one.
(defun counted-turn (value)
  (let ((constants (period-constants value))) (or (find-if (lambda (constant) (is-steady constant value)) constants) (car constants))))
; 3 pi/2 + 2 pi c is one of the turns of pi/2 + pi c, as 0 is of pi c.
(defun without-known-turns (values)
  (flet ((is-known (a) (some (lambda (b) (and (not (eq a b)) (is-turn-of a b) (or (member a (member b values)) (not (is-turn-of b a))))) values)))
    (remove-if #'is-known values)))
(defun is-turn-of (a b)
  (loop for i in '(1 2) for number = (with-value ('$%z1 (float i 1d0)) (real-at a)) for turn = (and number (turn-at number b))
        always (and turn (is-near turn (fround turn) 1d-7 1)
                    (have-same-numbers (list (maxima-substitute i '$%z1 a)) (list (maxima-substitute (round turn) (counted-turn b) b))))))
; Two solutions that take turns are one with half the period, as pi/2 + 2 pi c and -pi/2 + 2 pi c are.
(defun with-turns-joined (values)
  (loop for (a . others) on values for b = (and (equal (period-constants a) '($%z1)) (find-if (lambda (b) (take-turns a b)) others))
        when b return (with-turns-joined (cons (at-half-turns a) (set-difference values (list a b))))
        finally (return values)))
(defun at-half-turns (value)
  (if (is-steady '$%z1 value)
      (let ((first (/ (ceiling (- (* 2 (turn-at 0d0 value)) 1d-9)) 2)))
        (period-sum (simplest ($expand (maxima-substitute (number-of first) '$%z1 value))) (simplest (divided ($ratcoef ($expand value) '$%z1) 2))))
      (reduce (lambda (a b) (if (< (size-of b) (size-of a)) b a))
              (loop for first in '(0 ((rat simp) 1 2) ((rat simp) -1 2)) collect (simplest (maxima-substitute (plus first (divided '$%z1 2)) '$%z1 value))))))
(defun take-turns (a b)
  (destructuring-bind (first second) (loop for i in '(1d0 2d0) for number = (with-value ('$%z1 i) (real-at b)) collect (and number (turn-at number a)))
    (and first second (is-near (abs (- second first)) 1) (is-near (mod first 1) 1/2 1d-14)))) ; not those of cos(x) = 10^-9
; A turn inside of another is one of the first.
(defun are-among (numbers solutions) (pass-some (tests-for solutions) numbers))
(defun pass-some (tests numbers) (every (lambda (number) (some (lambda (test) (funcall test number)) tests)) numbers))
(defun tests-for (solutions) (mapcar (lambda (solution) (test-for (car solution))) solutions))
(defun test-for (value)
  (let* ((finder (turn-finder value)) (constant (counted-turn value)) (others (remove constant (period-constants value))))
    (flet ((is-number (number)
             (let* ((turn (and finder (funcall finder number)))
                    (at (at-values (and constant (list constant)) (list (if turn (fround turn) 0d0)) (lambda () (sure-real-at value)))))
               (and at (is-near at number 1d-6)))))
      (lambda (number)
        (loop for i from (if others -12 0) to (if others 12 0)
              thereis (at-values others (mapcar (constantly (float i 1d0)) others) (lambda () (is-number number))))))))

; Where a function of one variable is zero, as far as one can see at these places. Where it turns, begins or ends, it
; may only touch the axis, or two zeros stand beside each other.
(defun real-zeros (f x places)
  (let* ((turns (turns-of f x places))
         (touching (append (loop for at in turns for zero = (and (touches-zero f x at) (sure-zero f x at)) when zero collect zero)
                           (remove-if-not (lambda (at) (touches-zero f x at)) (ends-of f x places))))
         (crossing (sign-changes f x (merge 'list (copy-list places) (copy-list turns) '<))))
    (remove-duplicates (sort (append touching crossing) '<) :test (lambda (a b) (is-near a b 1d-9)))))
; With a slope of zero, or in a corner, as |x| does. How far it turns from the axis needs no digits.
(defun turns-of (f x places)
  (let ((slope (slope-of f x)))
    (loop for (a fa b) in (changes-between slope x places) for turn = (change-between slope x a fa b)
          collect (if (is-close-to-zero f x turn) (sharpened turn slope x) turn))))
; As sqrt(x) has one at 0, but (e^x - 2)/(3 e^x + 3) none where e^x is beyond all numbers.
(defun ends-of (f x places)
  (loop for a = nil then b for has-a = nil then has-b for b in places for has-b = (value-where f x b)
        when (and a (not (eq (null has-a) (null has-b))) (with-value (x (if has-a b a)) (is-finite (or (calculated f) 0))))
          collect (let ((inside (if has-a a b)) (outside (if has-a b a)))
                    (dotimes (i 60 (tidy inside f x))
                      (let ((middle (/ (+ inside outside) 2))) (if (value-where f x middle) (setq inside middle) (setq outside middle)))))))
; What angles make turn again and again is looked at closely; all else has few zeros, which may be far away, or as close
; to each other as atoms are.
(defvar *beside-zero* (let ((places (loop for power from -35 to -4 collect (* 1.23d0 (expt 10d0 power))))) (append (mapcar '- (reverse places)) places)))
(defvar *close-places* (merge 'list (loop for i from -400 to 400 collect (* 0.05d0 (+ i 0.123d0))) (copy-list *beside-zero*) '<))
(defvar *far-places*
  (let ((beyond (loop for power from 3 to 30 collect (* 1.23d0 (expt 10d0 power))))
        (between (loop for i from -300 to 300 collect (* 0.05d0 (cl:sinh (/ (+ i 0.123d0) 28.5d0))))))
    (sort (append *beside-zero* beyond (mapcar '- beyond) between) '<)))

(defun places-between (a b) (loop for i from -1 to 800 collect (+ a (* (- b a) (/ (+ i 0.123d0) 800)))))
; Closely between the ends that the unknown has, or beside the one, and not beyond them; and as closely as the fastest angle
; needs it: in microseconds, or in days.
(defun places-for (equation x)
  (destructuring-bind (low high) (given-ends x *assumptions*)
    (let* ((turns (has-angle equation x)) (rates (and turns (mapcar 'abs (rates-in equation x)))) (places (if turns *close-places* *far-places*))
           (between (and (or low high) (places-between (or low (- high 20)) (or high (+ low 20))))))
      (flet ((look-at (others) (setq places (merge 'list (copy-list others) (copy-list places) '<))))
        (dolist (rate (remove-duplicates (append (and rates (list (reduce 'max rates))) (and turns (list (fastest-rate (make-list-of turns) x))))))
          (unless (= rate 1) (look-at (places-between (/ -20d0 rate) (/ 20d0 rate)))))
        (look-at between))
      (when low (setq places (member (car between) places)))
      (when high (setq places (ldiff places (cdr (member (car (last between)) places)))))
      (let ((breaks (sort (breaks-of equation x places) '< :key 'abs)))
        (merge 'list (sort (loop for break in breaks repeat most-turns append (places-beside break)) '<) (copy-list places) '<)))))
; Right beside a pole, or where a logarithm begins, a function comes back from far away: 1/(x - 3) = 100 sqrt(x). Of very many
; such places those around 0 are looked at.
(defun places-beside (break)
  (loop for power from 1 to 12 for distance = (* (if (zerop break) 1 (abs break)) (expt 10d0 (- power)))
        collect (- break distance) collect (+ break distance)))
; The places where something is divided by zero, a root or logarithm begins, a tangent has no value, or the formula is another one.
(defun breaks-of (f x places &aux (breaks nil))
  (dolist (e (append (turns-in f) (zeros-in f x)) breaks)
    (when (involves e x) (dolist (zero (real-zeros e x places)) (pushnew zero breaks :test 'is-near)))))
; What is zero at these places.
(defun zeros-in (e x)
  (unless (or (atom e) (freeof x e))
    (append (if (or (is-call e '%log '%signum) (and (is-call e 'mexpt) (not (typep (caddr e) '(integer 0))))) (list (cadr e))
                (remove nil (list (divisor-in e))))
            (loop for part in (cdr e) append (zeros-in part x)))))

(defun slope-of (f x) (attempted '$diff f x))
(defun value-where (f x at) (with-value (x at) (real-at f)))
(defun is-zero-at (f x at &optional (tolerance 1d-14))
  (let ((value (value-where f x at))) (and value (<= (abs value) (* tolerance (with-value (x at) (magnitude-of f)))))))
(defun is-close-to-zero (f x at) (is-zero-at f x at 1d-5))
(defun touches-zero (f x at) (and (is-zero-at f x at) (stands-alone f x at)))
; e^-x is nothing from 745 on, and no zero there: what stands beside one is a number that doubles still have. Of
; sqrt(x^2 + 1) - x only lost digits have signs where x is large.
(defun stands-alone (f x zero)
  (every (lambda (step)
           (let* ((beside (+ zero (* step (if (zerop zero) 1 zero)))) (value (value-where f x beside)))
             (not (or (is-zero-at f x beside) (and value (< (abs value) 1d-300))))))
         '(-0.01d0 0.01d0)))

(defun sign-changes (f x places)
  (loop for (a fa b) in (changes-between f x places) for zero = (zero-between f x a fa b) when zero collect zero))
(defun changes-between (f x places)
  (let ((changes nil) (former nil) (former-value nil))
    (dolist (at places (nreverse changes))
      (let ((now (value-where f x at)))
        (when (and now former-value (< (* (signum now) (signum former-value)) 0)) (push (list former former-value at) changes))
        (unless (and now (zerop now)) (setq former at former-value now))))))
; Neither a pole nor a jump.
(defun zero-between (f x a fa b)
  (let ((change (change-between f x a fa b)))
    (when (is-close-to-zero f x change)
      (let ((zero (sharpened change f x))) (and (stands-alone f x zero) (sure-zero f x zero))))))
; Where doubles have lost the digits, as of (1 - cos(x))/x^2 right beside 0, more of them find it, or that there is none.
(defun sure-zero (f x zero)
  (flet ((has-digits-beside (side)
           (let ((at (* zero (+ 1 (* side 1d-9))))) (> (abs (or (value-where f x at) 0)) (* 1d-13 (with-value (x at) (magnitude-of f)))))))
    (cond ((zerop zero) (and (member (with-value (x zero) (sure-sign f)) '(0 nil)) zero)) ; cos(x) = 1 - 10^-20 isn't solved by 0
          ((and (has-digits-beside -1) (has-digits-beside 1)) zero)
          (t (car (closer-zero (list f) (list x) (list zero) (list (abs zero))))))))

; Halves come close to 0, never there: x cos(x) - x^2 is nothing at 0 alone.
(defun change-between (f x a fa b)
  (dotimes (i 60 (/ (+ a b) 2))
    (let* ((middle (if (< a 0 b) 0d0 (/ (+ a b) 2))) (fm (value-where f x middle)))
      (cond ((or (null fm) (zerop fm)) (return middle))
            ((eq (plusp fm) (plusp fa)) (setq a middle fa fm))
            (t (setq b middle))))))

; Where the slope is zero, too, a function is too flat to tell its zero from what is beside it. The first slope of
; a slope that isn't flat there tells.
(defun sharpened (zero f x)
  (let ((slope (slope-of f x)) (better zero))
    (when (is-flat slope x zero)
      (loop repeat 6 while (and (< (size-of slope) 1000) (is-flat (slope-of slope x) x zero)) do (setq slope (slope-of slope x))) ; longer and longer ones
      (let ((steepness (slope-of slope x)))
        (dotimes (i 5)
          (let ((value (value-where slope x better)) (step (value-where steepness x better)))
            (when (and value step (/= step 0)) (decf better (/ value step))))))
      (unless (and (is-zero-at f x (/ (+ better zero) 2)) (is-zero-at f x better)) (setq better zero)))
    (tidy better f x)))
; Right beside 0 it is 0, where that is a zero, too.
(defun tidy (zero f x) (if (and (< (abs zero) 1d-13) (is-zero-at f x 0d0)) 0d0 zero))
(defun is-flat (slope x at) (is-zero-at slope x at 1d-3))
